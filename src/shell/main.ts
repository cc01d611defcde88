/** The start of the main window's page. */
import { addBridgeListener, hybridBridge, hybridBridgeAsync } from '@/base/bridge'
import { initRenderLog } from '@/base/page-log'
import { useLiveStorage } from '@/base/page-storage'
import { WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { send } from '@/platform/channels'

Object.assign(globalThis, { hybridBridge, hybridBridgeAsync, addBridgeListener })
useLiveStorage()
globalThis._log = initRenderLog()
document.querySelector('#app')!.textContent = 'Tolvane'
send(WINDOW_MESSAGE_ENUM.WINDOW_MOUNTED)
