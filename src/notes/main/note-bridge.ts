/** Bridge module "note": the database, screen captures, files for the clipboard, and two methods to try the bridge with. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import type { BridgeHandlers } from '@/base/main/bridge'
import { putFilesOnClipboard } from '@/platform/main/file-clipboard'
import { runNoteMethod } from './database-calls'
import { hideMainWindow, openScreenCapture, showMainWindow } from './screen-capture'

const EVENT_DELAY_MS = 2000
const LISTENER_EVENT_MS = 5000

export const noteBridge: BridgeHandlers<'note'> = {
  runDataBaseMethod: runNoteMethod,
  hideMainWindow,

  // The reply waits for the focus or level change that follows the settle time, so a page that
  // awaits it doesn't go on while the window is still coming up.
  async showMainWindow(_nothing, reply) {
    await showMainWindow()
    reply()
  },

  async openScreenCapture(options, reply) {
    const result = await openScreenCapture(options?.hide)
    // The result is undefined on systems other than Windows, and then no reply is sent. A capture
    // that failed does reply, with its exit code.
    if (result) reply(result)
  },

  async putFilesOnClipboard(paths, reply) {
    // A failure becomes the answer false; its reason goes to the log and not to the page.
    try {
      await putFilesOnClipboard(paths)
      reply(true)
    } catch (error) {
      commonLog(`The files could not be put on the clipboard: ${errorText(error)}`, 'error')
      reply(false)
    }
  },

  event(_nothing, reply) {
    setTimeout(() => reply({ message: 'this is the note function' }), EVENT_DELAY_MS)
  },

  // Replies again every 5 seconds, whereas `event` replies once, after 2.
  listenerEvent(_nothing, reply) {
    setInterval(() => reply({ b: `this is a listener event callback from note >>>>   ${Date()}` }), LISTENER_EVENT_MS)
  },
}
