/** What a page and the main process tell each other about the frame that the system draws around a window. */

declare module './channels' {
  interface Lookups {
    'window/hasSystemFrame': () => boolean
  }
  interface ToMain {
    /** From now on the page decides what the system's close button does, as long as its document lives. */
    'window/takeCloseButton': () => void
  }
  interface ToPage {
    'window/closeButton': () => void
  }
}

export {}
