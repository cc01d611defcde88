// `npm test`: types, lint and formatting, then the build and all tests. CI runs this, and then checks the packages.
import { spawnSync } from 'node:child_process'
import { hasRadicale } from '../test/radicale.ts'
import { installWhereAllowed } from './system-packages.ts'

const STEPS: [name: string, command: string, ...args: string[]][] = [
  ['Types', 'node', 'tools/types.ts'],
  ['Lint', 'oxlint', '--deny-warnings'],
  ['Unused code', 'knip'],
  ['Formatting', 'prettier', '--check', '--log-level=warn', '.'],
  ['Build', 'node', 'tools/build.ts', '--web', '--gallery'],
  ['Tests', 'vitest', 'run', '--reporter=dot', ...process.argv.slice(2)],
]

// A real CalDAV server. Without it one test says that it was skipped.
if (!hasRadicale()) installWhereAllowed('Radicale', 'radicale')

for (const [name, command, ...args] of STEPS) {
  const start = Date.now()
  console.log(`\n${name}`)
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' })
  if (status !== 0) {
    console.error(`${name} failed.`)
    process.exit(status ?? 1)
  }
  console.log(`${name} passed in ${((Date.now() - start) / 1000).toFixed(1)} s`)
}
