/**
 * A stand-in for the maker's local connect service. `startConnectService` is for tests; run by itself it takes the
 * service's two ports, and `npm run stand-in connect-service` works it.
 */
import { PORTS } from '../src/base/common/ports.ts'
import { connectServiceCommands } from './connect-service/commands.ts'
import { StandInConnectService, type ConnectServiceOptions } from './connect-service/service.ts'
import { openControl } from './control-route.ts'
import { endWhereTaken } from './taken-port.ts'

export async function startConnectService(options: ConnectServiceOptions = {}): Promise<StandInConnectService> {
  const service = new StandInConnectService(options)
  await service.start()
  return service
}

if (import.meta.main) {
  const service = await startConnectService({ ports: [PORTS.connectService, PORTS.mtpService] }).catch(endWhereTaken)
  await openControl('127.0.0.1', PORTS.connectService - 1, connectServiceCommands(service))
}
