import { expect, test } from 'vitest';
import { corsHeaders, hostAllowed } from './origins.ts';

const NAME = 'kavru-b62a8e6f8d35';

test.each([
  ['192.168.1.5:4318', true, true],
  ['KAVRU-b62a8e6f8d35.local', true, true],
  ['127.0.0.1:4318', false, true],
  ['localhost', false, true],
  ['192.168.1.5:65536', false, false],
  ['[::1]:4318', false, false],
  ['127.evil.example', false, false],
  ['kavru-000000000000.local', false, false],
  [undefined, false, false],
])('the host %s', (host, onNetwork, onLoopback) => {
  expect([hostAllowed(host, NAME, false), hostAllowed(host, NAME, true)]).toEqual([onNetwork, onLoopback]);
});

test.each([
  ['http://192.168.1.7:4318', true],
  ['http://10.0.0.4', true],
  ['http://172.31.0.4', true],
  [`http://${NAME}.local:4318`, true],
  ['http://172.32.0.4', false],
  ['https://192.168.1.7', false],
  ['http://192.168.1.7.evil.example', false],
  ['null', false],
])('a page of %s may read answers: %s', (origin, allowed) => {
  expect(corsHeaders(origin)).toEqual({
    vary: 'Origin',
    ...(allowed && { 'access-control-allow-origin': origin }),
  });
});
