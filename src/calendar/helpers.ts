/** Small helpers of the calendar's timers and keys. */
import { sleep } from '@/base/common/sleep'
import { useCommonStore } from '@/state/common-store'

const LOGIN_LOOK_MS = 200

/** Both ends included. */
export const getRandomInt = (min: number, max: number) => min + Math.floor(Math.random() * (max - min + 1))

/** Waits for as long as nobody is logged in. */
export async function getOpenId(): Promise<string> {
  for (;;) {
    const { openId } = useCommonStore().userInfo
    if (openId) return openId
    await sleep(LOGIN_LOOK_MS)
  }
}
