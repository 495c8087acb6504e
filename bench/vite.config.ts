import { defineConfig, mergeConfig } from 'vite';
import app from '../vite.config';

/** The production build, plus the page of plain texts that is the baseline for screens. */
export default defineConfig(async (env) =>
  mergeConfig(await app(env), {
    build: {
      outDir: 'dist/bench',
      reportCompressedSize: false,
      rolldownOptions: { input: ['bench/plainTexts.html'] },
    },
  }),
);
