/** How the main window's page tells the local server whether a phone can have scanned one of our QR codes. */

declare module '@/platform/common/channels' {
  interface ToMain {
    /** A code is on the screen, or a scan is still plausible for so many ms. */
    'qrCode/scannable': (state: 'shown' | number) => void
  }
}

export {}
