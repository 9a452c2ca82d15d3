import { openTestDatabase } from '@kavru/tests/support/database';
import { expect, test } from 'vitest';
import { forgetRequests, listUnansweredRequests, rememberRequests } from './unanswered-requests.ts';

test('a share that nobody answered for is not crowded out by proposals that are sent again and again', () => {
  const { db } = openTestDatabase();
  const proposals = (count: number) =>
    Array.from({ length: count }, (_, product) => ({
      topic: 'change' as const,
      subjectId: `product ${product}`,
      revision: 1,
      content: '',
    }));
  rememberRequests(db, [{ topic: 'credit', subjectId: 'awa', revision: 0, content: '' }]);
  for (let round = 0; round < 6; round += 1) rememberRequests(db, proposals(200));
  expect(listUnansweredRequests(db, 'credit')).toMatchObject([{ subjectId: 'awa' }]);

  rememberRequests(db, proposals(1500));
  expect(listUnansweredRequests(db, 'change')).toHaveLength(1000);
  forgetRequests(db, 'change', ['product 1499']);
  expect(listUnansweredRequests(db, 'change', 'product 1499')).toEqual([]);
});
