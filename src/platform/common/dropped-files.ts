/** How a page asks for the local paths of files that the user has dropped on it or chosen in it. */

declare module './channels' {
  interface ToMain {
    /** The page holds the files, as a list, in the global variable of this name. */
    'page/localPaths': (variable: string) => string[]
  }
}

export {}
