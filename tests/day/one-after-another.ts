import { beforeEach } from 'vitest';

/** Each test goes on where the last one ended. When one fails, the others say nothing more. */
export function runOneAfterAnother(): void {
  let hasFailed = false;
  beforeEach(({ skip, onTestFailed }) => {
    skip(hasFailed, 'an earlier part of the day failed');
    onTestFailed(() => {
      hasFailed = true;
    });
  });
}
