// `npm run bench`: measures what the program promises to be fast at, all in one run, and compares it with its targets.
// `npm run bench notes album` runs only those files of `tools/bench/`.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import './build.ts'
import type { BenchRow } from './bench/database.ts'

const folder = join(import.meta.dirname, 'bench')
const wanted = process.argv.slice(2)
const files = readdirSync(folder).filter(
  (file) => file.endsWith('.ts') && (!wanted.length || wanted.includes(basename(file, '.ts'))),
)

const NAME_WIDTH = 80
const COLUMN_WIDTH = 10

function show(name: string, measured: string, target: string, reached: string) {
  const columns = [measured, target, reached].map((text) => text.padStart(COLUMN_WIDTH))
  console.log(name.padEnd(NAME_WIDTH) + columns.join(''))
}

function showRow({ name, value, target }: BenchRow) {
  if (Number.isNaN(target)) show(name, value.toFixed(1), '', '')
  else show(name, value.toFixed(1), target.toFixed(1), value <= target ? 'yes' : 'no')
}

show('', 'measured', 'target', 'reached')
// Each file gets a fresh process. In this one, collecting the bundler's garbage would count as a standstill.
for (const file of files) {
  const child = fork(join(import.meta.dirname, 'bench-file.ts'), [join(folder, file)], { serialization: 'advanced' })
  child.on('message', (measured: BenchRow[]) => measured.forEach(showRow))
  const [code] = await once(child, 'exit')
  if (code === 0) continue
  console.error(`${file} failed.`)
  process.exitCode = 1
}

process.exit()
