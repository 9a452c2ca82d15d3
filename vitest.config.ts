import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    // Some build, sell for minutes of the shop's time or drive a browser, on machines of any speed.
    testTimeout: 60_000,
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
