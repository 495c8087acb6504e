import { defineConfig, mergeConfig } from 'vite';
import app from '../vite.config';

/** The app as it is built for users, with the page of plain texts that its scrolling is held against. */
export default defineConfig((env) =>
  mergeConfig(app(env), {
    build: {
      outDir: 'dist/bench',
      reportCompressedSize: false,
      rolldownOptions: { input: ['bench/plainTexts.html'] },
    },
  }),
);
