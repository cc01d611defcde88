/** Joins the connection stack to the page. */
import { isWeb } from '@/base/common/build'
import type { Feature } from '@/base/feature'

export default {
  // Outside programs and phones may ask for a connection as soon as the main process hears that the page is up.
  async prepare() {
    const { receiveConnectionRequests } = await import('./receivers/receive-connection-requests')
    if (!isWeb) receiveConnectionRequests()
  },
} satisfies Feature
