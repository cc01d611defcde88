// `npm start`: builds what has changed, starts stand-ins for what doesn't answer, and runs the program.
import { spawn } from 'node:child_process'
import './build.ts'
import { standInSettings, startStandIns } from './stand-ins.ts'

const hasStandIns = process.env.TOLVANE_STAND_INS !== 'off'
const standIns = hasStandIns ? await startStandIns() : []
const env = { ...process.env, ...(hasStandIns && standInSettings) }
const switches = process.argv.slice(2)

const program = spawn(process.execPath, ['dist/main/index.js', ...switches], { stdio: 'inherit', env })
const stopAll = () => standIns.forEach((child) => child.kill())
program.on('exit', (code) => {
  stopAll()
  process.exit(code ?? 1)
})
// Ctrl+C reaches the program too: it ends in order, and this tool after it.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => program.kill('SIGTERM'))
process.on('exit', stopAll)
