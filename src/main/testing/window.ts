/** A main window for tests: keeps what its page is sent, and answers as the test says. */
import { deliver, type PageHandle } from '@/platform/main/channels'

export type SentMessage = [channel: string, ...args: unknown[]]

export function openTestWindow() {
  const sent: SentMessage[] = []
  const raised: string[] = []
  const page: PageHandle = {
    id: 1,
    documentId: 1,
    isDestroyed: () => false,
    send(channel, ...args) {
      sent.push([channel, ...args])
      window.onSent?.([channel, ...args])
    },
  }
  const window = {
    page,
    sent,
    /** What was done to bring the window forward. */
    raised,
    onSent: undefined as ((message: SentMessage) => void) | undefined,
    /** The page sends a message of its own. */
    tell(channel: string, ...args: unknown[]) {
      deliver(page, channel, args)
    },
    on: () => window as never,
    isDestroyed: () => false,
    isMinimized: () => true,
    restore: () => void raised.push('restore'),
    show: () => void raised.push('show'),
    setLooks: ({ alwaysOnTop }: { alwaysOnTop?: boolean }) => void raised.push(`top ${alwaysOnTop}`),
    focus: () => void raised.push('focus'),
  }
  return window
}
