/** The bridge methods of module "note" beside its database calls. */

export type ScreenCaptureResult = { msg: string; code: 0; now: number } | { msg: string; code: number | null }

declare module '@/base/common/bridge' {
  interface BridgeMethods {
    /** Never replies. */
    'note/hideMainWindow': () => void
    'note/showMainWindow': () => void
    /** Windows only: replies when the capture program has ended. A hidden window stays hidden. */
    'note/openScreenCapture': (options?: { hide?: boolean }) => ScreenCaptureResult
    /** Replies with whether the system took them. */
    'note/putFilesOnClipboard': (paths: string[]) => boolean
    'note/event': () => { message: string }
    'note/listenerEvent': () => { b: string }
  }
}
