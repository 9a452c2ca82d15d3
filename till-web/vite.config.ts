import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/**
 * The two applications of this folder, one build each: `vite build` makes the till, `vite build --mode kds`
 * the kitchen screen, which the shop network reaches under `/kds/`.
 */
const APPLICATIONS = {
  till: { page: 'index.html', base: '/', outDir: 'dist/till', manifest: false },
  // The shop network is served only what the manifest lists, so every file of this page must be imported.
  kds: { page: 'kds.html', base: '/kds/', outDir: 'dist/kds', manifest: true },
};

/**
 * What a café or a restaurant opens with comes all at once: the first file lists every chunk that it needs. For the other
 * pages such a list would only weigh, since they are fetched ahead.
 */
const OPENED_FIRST = /cafe-sell-screen|floor-page/;

export default defineConfig(({ mode }) => {
  const application = APPLICATIONS[mode === 'kds' ? 'kds' : 'till'];
  return {
    base: application.base,
    plugins: [react(), tailwindcss(), servedAsIndex(application.page), warnsOfSlowStart()],
    build: {
      outDir: application.outDir,
      emptyOutDir: true,
      manifest: application.manifest,
      // The server allows no inlined fonts, sounds or scripts: every asset stays a file of its own.
      assetsInlineLimit: 0,
      modulePreload: {
        polyfill: false,
        resolveDependencies: (chunk, needed) => (OPENED_FIRST.test(chunk) ? needed : []),
      },
      target: 'es2022',
      // The one size that counts is that of the first file.
      chunkSizeWarningLimit: Number.MAX_SAFE_INTEGER,
      rolldownOptions: { input: application.page },
    },
  };
});

/** The selling screen comes in one file, which compresses best. About here it would pass the benchmark's 180 kB. */
const FIRST_FILE_MAX_BYTES = 505_000;

function warnsOfSlowStart(): Plugin {
  return {
    name: 'warns-of-slow-start',
    generateBundle(_options, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'chunk' || !file.isEntry) continue;
        const bytes = Buffer.byteLength(file.code);
        if (bytes > FIRST_FILE_MAX_BYTES) this.warn(`${file.fileName} has grown to ${bytes} bytes`);
      }
    },
  };
}

/** Every application is served at its folder's root, whatever its page is called in the source. */
function servedAsIndex(page: string): Plugin {
  return {
    name: 'served-as-index',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const document = bundle[page];
        if (document) document.fileName = 'index.html';
      },
    },
  };
}
