/**
 * Changes a stand-in while it runs: `npm run stand-in phone drop`. Without a command it lists what there is.
 * A further phone is named with its address: `phone@127.0.0.3`.
 */
import { PORTS } from '../src/base/common/ports.ts'
import { helperPrograms } from './helpers/programs.ts'
import { PHONE_HOST } from './phone/address.ts'

const helpers = Object.entries(helperPrograms).map(([name, { controlPort }]) => [name, controlPort])
/** A stand-in that is a server takes its commands on the port below its own. */
const ports: Record<string, number> = {
  phone: PORTS.phoneConnection - 1,
  'sync-service': PORTS.syncService - 1,
  'connect-service': PORTS.connectService - 1,
  cloud: PORTS.cloudStandIn - 1,
  ...Object.fromEntries(helpers),
}

const [target = '', ...words] = process.argv.slice(2)
const [name = '', host = name === 'phone' ? PHONE_HOST : '127.0.0.1'] = target.split('@')
const port = ports[name]
if (!port) {
  console.error(`Usage: npm run stand-in NAME COMMAND [ARGUMENT ...]\nNames: ${Object.keys(ports).join(', ')}`)
  process.exit(1)
}

try {
  const response = await fetch(`http://${host}:${port}/`, { method: 'POST', body: JSON.stringify(words) })
  const text = await response.text()
  if (response.ok) console.log(text)
  else {
    console.error(text)
    process.exitCode = 1
  }
} catch {
  console.error(`No stand-in ${name} runs at ${host}.`)
  process.exitCode = 1
}
