import { expect, test } from 'vitest';
import { Challenges } from './challenges.ts';

test('a slow tablet’s challenge holds for a minute, however many others are asked for', () => {
  let now = 0;
  const challenges = new Challenges(() => now);
  const slow = challenges.issue();
  const others = new Set(Array.from({ length: 5000 }, () => challenges.issue()));
  expect([others.size, others.has(slow)]).toEqual([5000, false]);
  now = 60_000;
  expect(challenges.isLive(slow)).toBe(true);
  now = 60_001;
  expect(challenges.isLive(slow)).toBe(false);
});

test('a challenge serves once, and nobody else can make one', () => {
  const challenges = new Challenges(() => 7);
  const [spent, live] = [challenges.issue(), challenges.issue()];
  challenges.spend(spent);
  const forged = [new Challenges(() => 7).issue(), live.slice(0, -1), `${live}A`, 'A'.repeat(22), 'é', ''];
  expect([spent, ...forged, live].filter((challenge) => challenges.isLive(challenge))).toEqual([live]);

  for (let others = 0; others < 5000; others++) challenges.spend(challenges.issue());
  expect(challenges.isLive(spent)).toBe(false);
});
