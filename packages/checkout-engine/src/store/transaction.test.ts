import { openTestDatabase } from '@kavru/tests/support/database';
import { beforeEach, describe, expect, test } from 'vitest';
import type { Connection } from './db.ts';
import { StorageFullError, withAnswer, withTransaction } from './transaction.ts';

let db: Connection;

beforeEach(() => {
  db = openTestDatabase().db;
  db.exec('CREATE TABLE note (text TEXT)');
});

const write = (text: string) => db.run('INSERT INTO note (text) VALUES (?)', text);
const written = () => db.all<{ text: string }>('SELECT text FROM note').map((note) => note.text);

describe('a change is stored whole or not at all', () => {
  test('a failure undoes what came before it and reaches the caller as it was', () => {
    const failure = new Error('no change left in the drawer');
    const change = () => {
      write('first half');
      throw failure;
    };
    expect(() => withTransaction(db, change)).toThrow(failure);
    expect(written()).toEqual([]);
    expect(withTransaction(db, () => write('whole').changes)).toBe(1);
    expect(written()).toEqual(['whole']);
  });

  test('an async function is refused, because its later writes could not be undone', () => {
    const change = async () => {
      write('before the first await');
    };
    // @ts-expect-error The type forbids it as well.
    expect(() => withTransaction(db, change)).toThrow('synchronous');
    expect(written()).toEqual([]);
    expect(db.inTransaction).toBe(false);
  });

  test('a nested call fails without ending the outer transaction', () => {
    withTransaction(db, () => {
      write('outer');
      expect(() => withTransaction(db, () => write('inner'))).toThrow('within a transaction');
      expect(db.inTransaction).toBe(true);
    });
    expect(written()).toEqual(['outer']);
  });

  test('a full disk is told apart from other failures', () => {
    const { page_count: pages } = db.get<{ page_count: number }>('PRAGMA page_count')!;
    db.exec(`PRAGMA max_page_count = ${pages + 2}`);
    const change = () => {
      for (let line = 0; line < 100; line += 1) write('x'.repeat(1000));
    };
    expect(() => withTransaction(db, change)).toThrow(
      expect.objectContaining({
        name: StorageFullError.name,
        message:
          'local storage is full; the operation was rolled back and nothing was recorded (database or disk is full)',
      }),
    );
    expect(written()).toEqual([]);
    withTransaction(db, () => write('the next sale'));
    expect(written()).toEqual(['the next sale']);
  });
});

describe('a request that is stored with its answer', () => {
  const store = (answer: string) => void write(`answered ${answer}`);

  test('undoes a change that failed, and keeps the others whatever comes of it', () => {
    const request = (outcome: () => string) => () => {
      withTransaction(db, () => write('counted'));
      const fails = () => {
        write('undone');
        throw new RangeError('too much');
      };
      expect(() => withTransaction(db, fails)).toThrow('too much');
      return outcome();
    };
    const refuse = () => {
      throw new RangeError('refused');
    };
    expect(() => withAnswer(db, request(refuse), store)).toThrow('refused');
    expect(written()).toEqual(['counted']);
    expect(
      withAnswer(
        db,
        request(() => 'yes'),
        store,
      ),
    ).toBe('yes');
    expect(written()).toEqual(['counted', 'counted', 'answered yes']);
  });

  test('is undone whole when its answer cannot be stored', () => {
    const request = () => withTransaction(db, () => write('booked').changes);
    const fail = () => {
      throw new Error('no room');
    };
    expect(() => withAnswer(db, request, fail)).toThrow('no room');
    expect(written()).toEqual([]);
    expect(request()).toBe(1);
  });

  test('lets no transaction begin within one of its own', () => {
    const nested = () => withTransaction(db, () => withTransaction(db, () => write('inner').changes));
    expect(() => withAnswer(db, nested, () => {})).toThrow('within a transaction');
    expect(written()).toEqual([]);
  });
});
