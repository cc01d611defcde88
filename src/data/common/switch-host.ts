/** How a window learns which server environment the program was switched to. */
declare module '@/platform/common/channels' {
  interface Lookups {
    /** The `Host` value of the switch file, or "". */
    'data/switchHost': () => string
    'data/switchSection': () => Record<string, string>
  }
}

export {}
