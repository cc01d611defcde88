/** What the page and the main process tell each other about the mirroring program. */

/** The device's part of the command line. What the device hasn't reported is the empty string. */
export interface MirrorLaunchParams {
  ip: string
  port: number
  deviceName: string
  appMobileDeviceId: string
  product: string
  widthPixels: number | ''
  heightPixels: number | ''
  naviState: string
  /** When the user asked to mirror, in ms. */
  clickTime: string
  mirrorScreenPort: string
  deviceId: string
}

declare module '@/platform/common/channels' {
  interface Lookups {
    /** macOS: the user sent the main window to the Dock. */
    'mirror/isSentToDock': () => boolean
  }
  interface ToMain {
    'mirror/clearDockMarker': () => void
  }
  // The mirroring program's older socket. No page listens to these.
  interface ToPage {
    WS_CONNECTED: () => void
    WS_MESSAGE: (text: string) => void
    WS_DISCONNECT: () => void
  }
}

declare module '@/base/common/storage' {
  interface StoredValues {
    /** Has a value once the mirroring program was started. */
    isv3flagFn: { value?: boolean }
  }
}
