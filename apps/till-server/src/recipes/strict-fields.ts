import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import {
  type Fields,
  type Read,
  type Reader,
  readFields,
  type Sent,
  type SentFields,
} from '../http/declared-fields.ts';
import { badField, isPresent } from '../http/fields.ts';

// Readers that take nothing for what it is not, and name a field by its path in the body: "lines[2].quantity".

export function text(value: Sent<string>, name: string): string {
  if (typeof value === 'string') return value;
  throw badField(`${name} must be text`);
}

export function nullableText(value: Sent<string | null | undefined>, name: string): string | null {
  return isPresent(value) ? text(value, name) : null;
}

export function requestId(value: Sent<string>): string {
  if (typeof value === 'string' && value.trim() !== '') return value;
  throw badField('requestId is required');
}

/** Only brought into form: sign, size and decimals are for the engine to judge. */
export function decimal(value: Sent<string | number>, name: string): string {
  if (typeof value === 'string') return value.replace(',', '.');
  if (Number.isFinite(value)) return String(value);
  throw badField(`${name} must be a decimal number`);
}

/** Null also for a field that was left empty. */
export function nullableDecimal(
  value: Sent<string | number | null | undefined>,
  name: string,
): string | null {
  return isPresent(value) && value !== '' ? decimal(value, name) : null;
}

export function object(value: unknown, name: string): JsonRecord {
  if (isRecord(value)) return value;
  throw badField(`${name} must be an object`);
}

export function objectOf<Declared extends Fields>(
  declared: Declared,
): Reader<SentFields<Declared>, Read<Declared>> {
  return (value, name) => readFields(declared, object(value, name), `${name}.`);
}

export function listOf<Wire, Value>(reader: Reader<Wire, Value>): Reader<readonly Wire[], Value[]> {
  return (value, name) => {
    if (!Array.isArray(value)) throw badField(`${name} must be a list`);
    return value.map((entry, index) => reader(entry, `${name}[${index}]`));
  };
}
