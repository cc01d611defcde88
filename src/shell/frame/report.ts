/** Reports of what is done with a window. They are fetched when the first is due: no first screen needs them. */
export function report(tell: (reports: typeof import('./window-reports')) => void) {
  void import('./window-reports').then(tell)
}
