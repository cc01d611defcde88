// Checks the types of the three layers at once: main process, pages, and what both share.
import { spawn } from 'node:child_process'

const checks = [
  ['tsc', '-p', 'tsconfig.main.json'],
  ['vue-tsc', '-p', 'tsconfig.pages.json'],
  ['tsc', '-p', 'tsconfig.common.json'],
]

const results = checks.map(
  ([command, ...args]) =>
    new Promise<number>((resolve) => {
      spawn(command!, [...args, '--pretty', 'false'], { stdio: 'inherit', shell: process.platform === 'win32' }).on(
        'exit',
        (code) => resolve(code ?? 1),
      )
    }),
)
process.exitCode = Math.max(...(await Promise.all(results)))
