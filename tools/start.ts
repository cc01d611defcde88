// `npm start`: builds what has changed, starts stand-ins for what doesn't answer, and runs the program.
import { spawn } from 'node:child_process'
import './build.ts'
import { standInSettings, startStandIns } from './stand-ins.ts'

/** With this exit code the program asks to be started again, among the same stand-ins. */
const START_AGAIN = 75

const hasStandIns = process.env.TOLVANE_STAND_INS !== 'off'
const standIns = hasStandIns ? await startStandIns() : []
const env = { ...process.env, TOLVANE_START_AGAIN_CODE: String(START_AGAIN), ...(hasStandIns && standInSettings) }
const switches = process.argv.slice(2)

let program = start()

function start() {
  const child = spawn(process.execPath, ['dist/main/index.js', ...switches], { stdio: 'inherit', env })
  child.on('exit', (code) => {
    if (code === START_AGAIN) program = start()
    else process.exit(code ?? 1)
  })
  return child
}

const stopAll = () => standIns.forEach((child) => child.kill())
// Ctrl+C reaches the program too: it ends in order, and this tool after it.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => program.kill('SIGTERM'))
process.on('exit', stopAll)
