/** What the USB guide is opened with. */
export interface UsbGuideData {
  guideInfo?: {
    /** "vpn": the cable is asked for because a VPN hides devices in the network. */
    guide?: 'vpn'
    title?: string
  }
}
