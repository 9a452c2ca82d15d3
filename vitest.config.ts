import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    testTimeout: 20_000,
    // No test announces a till on the machine's network.
    env: { KAVRU_MDNS: '0' },
    projects: [
      {
        extends: true,
        test: {
          name: 'till',
          environment: 'node',
          globalSetup: 'tests/support/run-folder.ts',
          include: ['{packages,apps,engine,tests,tools}/**/*.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'web',
          environment: 'happy-dom',
          include: ['till-web/src/**/*.test.{ts,tsx}'],
        },
      },
    ],
  },
});
