/** The main window's events that are passed on to its page. */
export const WINDOW_EVENTS = [
  'maximize',
  'minimize',
  'restore',
  'hide',
  'show',
  'enter-full-screen',
  'leave-full-screen',
] as const

declare module '@/platform/common/channels' {
  interface ToPage {
    'window/event': (event: (typeof WINDOW_EVENTS)[number]) => void
  }
}
