/** Restarts the local server when the QR-code page finds that it doesn't answer. Scanning phones need it. */
import '@/protocol/common/main-channels'
import { handle } from '@/platform/main/channels'
import { httpServer } from './http-server'

export function restartOnRequest() {
  handle('localServer/restart', async () => {
    await httpServer.DestoryHttpServer()
    httpServer.CreateHttpServer()
  })
}
