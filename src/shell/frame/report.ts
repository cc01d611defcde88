/** Sends a report about the window. The reports' code is loaded on first use. */
export function report(tell: (reports: typeof import('./window-reports')) => void) {
  void import('./window-reports').then(tell)
}
