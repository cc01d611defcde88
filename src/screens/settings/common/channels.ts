/** What the settings pages ask of the main process. */

declare module '@/platform/common/channels' {
  interface ToMain {
    /** Writes the analytics switch into `config.ini`, from which the next start reads it. */
    'settings/saveReportSwitch': (isOn: boolean) => void
    /** Shows the folder in the system's file manager, after creating it if need be. */
    'settings/openFolder': (path: string) => void
  }
}

export {}
