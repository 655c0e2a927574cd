import { defineConfig } from '@playwright/test';
import config from '../playwright.config.ts';

/** `npm run measure`: how long people wait on a weak network. Figures of a busy machine mean nothing. */
export default defineConfig({ ...config, testDir: '.', testMatch: 'measure.ts', workers: 1, retries: 0, timeout: 300_000, reporter: 'list' });
