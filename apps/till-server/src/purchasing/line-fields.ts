import { membersOf } from '@kavru/domain/json-values';
import { type Fields, type Read, type Reader, readFields, type SentFields } from '../http/declared-fields.ts';
import { badField } from '../http/fields.ts';

/** More than any delivery has. With the lines that fit one request, the counter would wait for seconds. */
const MOST_LINES = 5000;

/** The lines of a document that moves goods, each with the declared fields. */
export function linesOf<Declared extends Fields>(
  declared: Declared,
): Reader<readonly SentFields<Declared>[], Read<Declared>[]> {
  return (value, name) => {
    if (!Array.isArray(value)) throw badField(`${name} must be an array`);
    if (value.length > MOST_LINES) throw badField(`${name} has at most ${MOST_LINES} entries`);
    return value.map((line) => readFields(declared, membersOf(line)));
  };
}
