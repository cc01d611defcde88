/** The main window's page, as the routes of the local server reach it. */
import type { Args, ToPage } from '@/platform/common/channels'
import type { PageHandle } from '@/platform/main/channels'
import { allowance } from '@/base/main/allowance'
import { openMainWindow } from '@/base/main/main-window'
import { Refusal, RES_CODE } from './reply'

/** The burst limit for one kind of message: far more than any service or phone sends. */
const AT_ONCE = 20
const PER_SECOND = 5

const allowances = new Map<keyof ToPage, ReturnType<typeof allowance>>()

export function thePage(): PageHandle {
  const page = openMainWindow()?.page
  if (!page) throw new Refusal(RES_CODE.WEB_CONTENT_NOT_FOUND, 'webContent not found')
  return page
}

/**
 * For messages that set the page to work, as with a connection attempt or a dialog: under thousands of these it would
 * stand still for minutes. Those that are too many fail, and each route answers as it does to any other failure.
 */
export function tellPage<C extends keyof ToPage>(channel: C, ...args: Args<ToPage[C]>) {
  const page = thePage()
  const isAllowed = allowances.get(channel) ?? allowance(AT_ONCE, PER_SECOND)
  allowances.set(channel, isAllowed)
  if (!isAllowed(1)) throw new Error(`too many messages on ${channel}`)
  page.send(channel, ...args)
}
