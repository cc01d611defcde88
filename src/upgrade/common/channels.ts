/** What the upgrade of the phone's apps asks the main process. */
import '@/platform/common/channels'

declare module '@/platform/common/channels' {
  interface ToMain {
    /** The folder of the APK files that ship with the program. */
    'upgrade/apkFolder': () => string
  }
}
