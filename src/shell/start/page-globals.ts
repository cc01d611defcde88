/** What every window page of the program finds in its global scope. Each entry calls this before anything else runs. */
import { addBridgeListener, hybridBridge, hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { fakeLogByWeb, type Logger } from '@/base/common/log'
import { setStorageBackend } from '@/base/common/storage'
import { initRenderLog } from '@/base/page-log'
import { browserStorageBackend, startLiveStorage } from '@/base/page-storage'
import { programFacts } from '@/base/program'
import { addMissingFunctions } from './missing-functions'

declare global {
  /** The page's logger for encrypted lines. */
  var _encryptLog: Logger
  /** The folder of the static files, with every backslash doubled. Absent in the web build. */
  var __static: string | undefined
}

/** Without a main process the bridge's functions do nothing. */
export function preparePage() {
  Object.assign(globalThis, { hybridBridge, hybridBridgeAsync, addBridgeListener })
  if (isWeb) {
    addMissingFunctions()
    setStorageBackend(browserStorageBackend())
    globalThis._log = fakeLogByWeb()
    return
  }
  startLiveStorage()
  globalThis.__static = programFacts().pages.replaceAll('\\', '\\\\')
  const moduleName = globalThis.__metaData?.moduleName === 'welcome' ? 'welcome' : 'render'
  globalThis._log = initRenderLog({ moduleName })
  globalThis._encryptLog = initRenderLog({ moduleName, encrypt: true })
}
