/*
 * Checks that the canonical text ignores the order of members, and that the payload hash is taken
 * over that text, so two contents must differ in text to differ in hash.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { describe, expect, it } from 'vitest';
import { canonicalJson } from './canonical-json.ts';
import { newId, payloadHash, sha256Hex } from './ids-and-hashes.ts';

describe('equal contents have one text', () => {
  // 4294967294 is the largest array index, so 4294967295 sorts as text, after '-1' and '01'. An
  // undefined member is left out, but an undefined element becomes null so that later elements
  // keep their positions.
  it.each<[unknown, string]>([
    [{ b: 1, a: [true, null, 'x'], 10: 2, 9: 3 }, '{"9":3,"10":2,"a":[true,null,"x"],"b":1}'],
    [{ b: { d: 1, c: 2 }, a: 0, B: 1 }, '{"B":1,"a":0,"b":{"c":2,"d":1}}'],
    [{ 4294967295: 1, 4294967294: 2, '01': 3, '-1': 4 }, '{"4294967294":2,"-1":4,"01":3,"4294967295":1}'],
    [{ gone: undefined, kept: null }, '{"kept":null}'],
    [[3, undefined, 1], '[3,null,1]'],
    [new Array(2), '[null,null]'],
    [[1e21, 1e-7, 0.5, 2.0, -0, Number.NaN], '[1e+21,1e-7,0.5,2,0,null]'],
    ['é/\n\u001b"\\\ud800', '"é/\\n\\u001b\\"\\\\\\ud800"'],
  ])('%j', (value, text) => {
    expect(canonicalJson(value)).toBe(text);
  });
});

it('tells contents apart that differ only in a member named "__proto__"', () => {
  // `JSON.parse` makes "__proto__" an own member. In an object literal the same key would set the
  // prototype, and `Object.keys` would not list it.
  const approved = JSON.parse('{"a":1,"__proto__":{"total":"5.00"}}');
  expect(canonicalJson(approved)).toBe('{"__proto__":{"total":"5.00"},"a":1}');
  expect(payloadHash(approved)).not.toBe(payloadHash({ a: 1 }));
});

it('refuses what has no text of its own', () => {
  expect(() => canonicalJson({ total: Fixed.zero(2) })).toThrow(TypeError);
  // Undefined is refused as a whole value, although inside a list or a record it has a defined
  // treatment.
  expect(() => payloadHash(undefined)).toThrow(TypeError);
});

it('hashes the canonical text and makes new ids', () => {
  expect(payloadHash({})).toBe(sha256Hex('{}'));
  expect(sha256Hex('é')).toBe('4a99557e4033c3539de2eb65472017cad5f9557f7a0625a09f1c3f6e2ba69c4c');
  expect(newId()).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  expect(newId()).not.toBe(newId());
});
