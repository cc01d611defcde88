// `npm run bench`: measures what the program promises to be fast at, all in one run, and compares it with its targets.
import './build.ts'
import { benchDatabase } from './bench/database.ts'
import { benchProgram } from './bench/program.ts'

const rows = [...(await benchProgram()), ...(await benchDatabase())]
console.table(
  rows.map(({ name, value, target }) => ({
    '': name,
    measured: value.toFixed(1),
    target: Number.isNaN(target) ? '' : target.toFixed(1),
    reached: Number.isNaN(target) ? '' : value <= target ? 'yes' : 'no',
  })),
)
process.exit()
