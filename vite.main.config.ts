import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The main process with its worker thread and child programs. Packages stay outside but for those that pages share. */
export default defineConfig({
  resolve: { alias: { '@': at('src') } },
  publicDir: false,
  build: {
    ssr: true,
    outDir: at('dist/main'),
    emptyOutDir: true,
    target: 'node24',
    minify: false,
    rolldownOptions: {
      checks: { pluginTimings: false },
      input: {
        index: at('src/main/index.ts'),
        'database-worker': at('src/data/main/database-worker.ts'),
        'compress-pictures-child': at('src/main/exports/compress-pictures-child.ts'),
      },
      output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
    },
  },
})
