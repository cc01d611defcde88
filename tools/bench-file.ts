// Runs one file of `tools/bench/` for `bench.ts`: every function that it exports as `bench...` gives rows for the table.
import { pathToFileURL } from 'node:url'
import type { BenchRow } from './bench/database.ts'

const exported: Record<string, () => Promise<BenchRow[]>> = await import(pathToFileURL(process.argv[2]!).href)
const rows: BenchRow[] = []
for (const [name, bench] of Object.entries(exported)) if (name.startsWith('bench')) rows.push(...(await bench()))
process.send!(rows, () => process.exit())
