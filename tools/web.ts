// `npm run web`: builds the web build, serves it with the stand-ins behind it, and prints its address.
import { PORTS } from '../src/base/common/ports.ts'
import { endWhereTaken } from '../stand-ins/taken-port.ts'
import { standInSettings, startStandIns } from './stand-ins.ts'
import { hostWebBuild, SUITE } from './web-host.ts'

process.argv.push('--web')
await import('./build.ts')

const standIns = process.env.TOLVANE_STAND_INS === 'off' ? [] : await startStandIns()
process.on('exit', () => standIns.forEach((child) => child.kill()))
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit())

await hostWebBuild('dist/web', standInSettings.TOLVANE_CLOUD_STAND_IN, PORTS.webBuild).catch(endWhereTaken)
console.log(`The web build is at http://127.0.0.1:${PORTS.webBuild}${SUITE}`)
