/** macOS: a minute after the main window has loaded, looks whether the local services answer, and offers their repair. */
import axios from 'axios'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { RelationServiceManager } from '../services/mac-services'

const CHECK_AFTER_MS = 60_000

export function checkAllServiceStatus(after = CHECK_AFTER_MS) {
  __log.info('app start checkAllServiceStatus')
  setTimeout(async () => {
    try {
      const { data } = await axios.post(ConnectionConstants.DUNMERE_SERVER_URL)
      __log.error(`checkAllServiceStatus response${JSON.stringify(data)}`)
    } catch (error) {
      RelationServiceManager.getInstance().openMacAllServiceDialog()
      __log.error('checkAllServiceStatus', error)
    }
  }, after).unref()
}
