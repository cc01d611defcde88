/** What passes between an embedded foreign page, its start script, and the page that hosts it. */

/** From the view to its host. */
export type ViewEvent =
  | { type: 'dom-ready' }
  | { type: 'loaded'; url: string; isEmpty: boolean }
  /** The address has changed without a new document. */
  | { type: 'navigated'; url: string }
  | { type: 'failed'; code: string; description: string }
  /** The page has called `window.close()`. */
  | { type: 'close' }
  /** From the start script. With `request` it waits for an answer. */
  | { type: 'message'; channel: string; arg?: unknown; request?: number }

/** From the host to the document that the view shows. */
export type ViewCommand =
  | { type: 'back' | 'reload' }
  | { type: 'style'; css: string }
  /** Posted to the page's own window, for its own scripts. */
  | { type: 'window-message'; data: unknown }
  /** For the start script. */
  | { type: 'message'; channel: string; arg?: unknown }
  | { type: 'answer'; request: number; answer?: unknown; error?: string }

/** Globals of the script world in which the start script runs. The page's own scripts can't see into that world. */
export const GUEST_POST = '__viewPost'
export const GUEST_RECEIVE = '__viewReceive'
export const GUEST_DATA = '__viewData'

/** The DOM event that takes the place of `window.close()`, which does nothing in a frame. */
export const CLOSE_EVENT = 'embedded-view-close'

/** A view is known by the name of its frame. */
declare module './channels' {
  interface ToMain {
    /** Prepares the page's empty frame of this name. `data` is for the start script. */
    'view/open': (name: string, script: string, data: unknown) => void
    'view/command': (name: string, command: ViewCommand) => void
    'view/clearCache': (name: string) => void
    'view/close': (name: string) => void
  }
  interface ToPage {
    'view/event': (name: string, event: ViewEvent) => void
  }
}
