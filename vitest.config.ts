import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const alias = { '@': fileURLToPath(new URL('src', import.meta.url)) }
const nodeTests = ['src/**/{main,common}/**/*.test.ts', 'tools/**/*.test.ts', 'stand-ins/**/*.test.ts']

// Tests stand beside the file they test and run where it runs; those in test/ start the whole program.
export default defineConfig({
  test: {
    projects: [
      {
        resolve: { alias },
        // Some of them start a browser or another program, which takes long on a busy computer.
        test: { name: 'main', include: nodeTests, environment: 'node', testTimeout: 30_000 },
      },
      {
        resolve: { alias },
        plugins: [vue()],
        test: {
          name: 'pages',
          include: ['src/**/*.test.ts'],
          exclude: nodeTests,
          environment: 'happy-dom',
          server: { deps: { inline: ['element-plus'] } },
        },
      },
      {
        resolve: { alias },
        test: {
          name: 'program',
          include: ['test/**/*.test.ts'],
          environment: 'node',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          fileParallelism: false,
        },
      },
    ],
  },
})
