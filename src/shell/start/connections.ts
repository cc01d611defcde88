/**
 * Brings up what connects phones, and hands it what it needs of the page. It is fetched beside the first screen and must
 * be there before the main process hears that the page is up: outside programs and phones may ask for a connection
 * right after that.
 */
import { isWeb } from '@/base/common/build'
import { surroundConnection } from '@/connection/surroundings'
import { receiveConnectionRequests } from '@/connection/receivers/receive-connection-requests'
import { $message } from '@/ui-kit/feedback/message'
import { appRouter } from '../router/app-router'
import { serveExampleProgram } from './example-program'

export function startConnections() {
  surroundConnection({
    showErrorToast: $message.error,
    closeToasts: $message.closeAll,
    goTo: (route) => void appRouter.push(route),
  })
  if (isWeb) return
  receiveConnectionRequests()
  serveExampleProgram()
}
