/**
 * `documentFacade`: the one entry of the documents feature. A documents screen runs `storage.init` and `register`, shows
 * the note store's `docList`, and asks for operations by the events of `events.ts`.
 */
import { eventBus } from '@/base/event-bus'
import * as constant from './constants'
import { createFile, createNewFile } from './create'
import { deleteFile, recoverFile } from './delete'
import { display } from './display'
import { event } from './events'
import { copyFile, cutFile, downloadFile, openFile, wpsInit } from './hand-over'
import { mock } from './mock'
import { docSyncPoller } from './poller'
import { renameFile } from './rename'
import { retryHttpRequest } from './retry'
import { docShortcuts } from './shortcuts'
import { asyncStateAndPull, pullRecovered, storage } from './storage'
import { submsg } from './sync-messages'
import { template } from './templates'
import * as texts from './texts'
import { track } from './track'
import * as utilities from './utilities'

/**
 * The functions returned by `eventBus.on`, each of which ends one subscription. Empty while the
 * screen isn't registered.
 */
let stops: (() => void)[] = []

/**
 * Emptying the list makes a second call harmless, as when `unRegister` runs without a `register`
 * before it.
 */
function stopListening() {
  for (const stop of stops) stop()
  stops = []
}

/**
 * Drops the earlier subscriptions first, so registering twice still leaves one listener for each
 * event. Otherwise a single `delete_confirm` would start two deletions.
 */
function register() {
  stopListening()
  stops = [
    eventBus.on(event.create_confirm, createFile),
    eventBus.on(event.rename_confirm, renameFile),
    eventBus.on(event.delete_confirm, deleteFile),
    eventBus.on(event.recover, recoverFile),
    eventBus.on(event.open, openFile),
    eventBus.on(event.copy, copyFile),
    eventBus.on(event.cut, cutFile),
    eventBus.on(event.download, downloadFile),
  ]
  docShortcuts.register()
  docSyncPoller.start()
}

/**
 * Undoes the three parts of `register`. The `recover_confirm` listener below isn't in `stops`, so
 * it survives this.
 */
function unRegister() {
  stopListening()
  docShortcuts.unRegister()
  docSyncPoller.stop()
}

// The recycle bin works without the documents screen.
eventBus.on(event.recover_confirm, pullRecovered)

/**
 * In an object literal a later spread replaces an equal key of an earlier one, so a new member
 * needs a name that none of the others uses.
 */
export const documentFacade = {
  types: {},
  utils: { ...texts, ...utilities, retryHttpRequest, createNewFile },
  ...{ storage, display, event, template, track, constant, submsg, asyncStateAndPull },
  ...{ createFile, renameFile, deleteFile, recoverFile, openFile, copyFile, cutFile, downloadFile, wpsInit, mock },
  register,
  unRegister,
}
