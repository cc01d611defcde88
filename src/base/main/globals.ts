/** The main process's globals: objects and flags that its parts share by name. */

declare global {
  /** False while a page's task holds the quit back. */
  var __quitFlag: boolean
}

export {}
