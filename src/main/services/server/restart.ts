/** A phone that scans the QR code calls the local server: the code's page has it made anew when it doesn't answer. */
import '@/protocol/common/main-channels'
import { handle } from '@/platform/main/channels'
import { httpServer } from './http-server'

export function restartOnRequest() {
  handle('localServer/restart', async () => {
    await httpServer.DestoryHttpServer()
    httpServer.CreateHttpServer()
  })
}
