/** Questions of the local server to the main window's page, and the wait for what it says. */
import type { Args, ToMain } from '@/platform/common/channels'
import { on } from '@/platform/main/channels'
import type { ConnectStatus } from '@/protocol/common/main-channels'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { Refusal, RES_CODE } from './reply'
import { thePage } from './the-page'

const STATUS_MS = 5000

type Answer<C extends keyof ToMain> = Args<ToMain[C]>[0]

/** Asks the page, and returns the first matching answer on the channel. Rejects when none comes in time. */
export function answerOn<C extends keyof ToMain>(
  channel: C,
  timeout: number,
  ask: () => void,
  isMeant: (answer: Answer<C>) => boolean = () => true,
): Promise<Answer<C>> {
  return new Promise((resolve, reject) => {
    const stop = on(channel, (_sender, ...[answer]) => {
      if (isMeant(answer)) end(() => resolve(answer))
    })
    const timer = setTimeout(() => end(() => reject(new Error('timeout'))), timeout)
    const end = (settle: () => void) => {
      stop()
      clearTimeout(timer)
      settle()
    }
    try {
      ask()
    } catch (error) {
      end(() => reject(error))
    }
  })
}

/** Whether a device of this kind could be connected now. Several questions at once all take the first answer. */
export async function askConnectStatus(deviceType = '', timeout = STATUS_MS): Promise<ConnectStatus> {
  const page = thePage()
  const channel = ConnectionRendererEvent.GET_CONNECT_STATUS
  try {
    return await answerOn(channel, timeout, () => page.send(channel, { deviceType: deviceType || 'phone' }))
  } catch {
    throw new Refusal(RES_CODE.TIME_OUT, 'get connect status timeout')
  }
}
