/**
 * The script that runs in every page before its own scripts. In the program's own pages it puts up the link to the
 * main process; in any other page it does nothing.
 */
import { OWN_ORIGIN } from '../windows'

/** The name of the function with which a page sends strings to the main process. */
export const POST_BINDING = '__shellPost'
/** The name of the page's function that receives strings from the main process. */
export const RECEIVE_FUNCTION = '__shellReceive'
export const ASK_PATH = '/.ask'

/** `known` is the JSON of the look-up answers that the page gets without asking. */
export function startScript(metaData: unknown, known: string): string {
  const portOffset = Number(process.env.TOLVANE_PORT_OFFSET ?? 0)
  return `(${installLink})(${JSON.stringify({ metaData, known, portOffset, origin: OWN_ORIGIN, post: POST_BINDING, receive: RECEIVE_FUNCTION, askPath: ASK_PATH })})`
}

export interface StartArguments {
  metaData: unknown
  known: string
  portOffset: number
  origin: string
  post: string
  receive: string
  askPath: string
}

/** What a page reports of itself, beside the messages of its channels. */
export interface WindowReport {
  /** "linked": the page can be sent messages from now on. */
  report: 'linked' | 'focus' | 'blur' | 'layout' | 'screen' | 'lock' | 'shortcut'
  screen?: { x: number; y: number; width: number; height: number; scale: number }
  /** Whether the system's lock screen is shown. */
  isLocked?: boolean
  /** In the notation of the application menu. */
  shortcut?: string
}

// This function is sent to the page as source code, so it can't use anything outside itself.
// The page's names are looked up on \`window\`, since this file belongs to the main process.
function installLink({ metaData, known, portOffset, origin, post, receive, askPath }: StartArguments) {
  const page = globalThis as any
  if (page.location.origin !== origin || page.top !== page) return

  let listener: ((text: string) => void) | undefined
  const early: string[] = []
  const toMain: (text: string) => void = page[post]
  let begun = ''
  page[receive] = (part: string, isLast: boolean) => {
    begun += part
    if (!isLast) return
    const text = begun
    begun = ''
    if (listener) listener(text)
    else early.push(text)
  }
  page.__metaData = metaData
  page.__portOffset = portOffset
  page.__shellLink = {
    known,
    post: toMain,
    receive(take: (text: string) => void) {
      listener = take
      for (const text of early.splice(0)) take(text)
    },
    ask(text: string): string {
      const request = new page.XMLHttpRequest()
      request.open('POST', askPath, false)
      request.send(text)
      return request.responseText
    },
  }

  const tell = (report: string) => toMain(JSON.stringify({ report }))
  tell('linked')
  const tellScreen = () => {
    const { availLeft = 0, availTop = 0, availWidth, availHeight } = page.screen
    const screen = { x: availLeft, y: availTop, width: availWidth, height: availHeight, scale: page.devicePixelRatio }
    toMain(JSON.stringify({ report: 'screen', screen }))
  }
  page.addEventListener('focus', () => tell('focus'))
  page.addEventListener('blur', () => tell('blur'))
  page.addEventListener('resize', () => tell('layout'))
  page.document.addEventListener('visibilitychange', () => tell('layout'))
  page.screen.addEventListener?.('change', tellScreen)
  // A page gets no event when its window moves, so check whenever the pointer comes back from the title bar.
  let place = ''
  page.document.addEventListener('mouseenter', () => {
    const now = `${page.screenX},${page.screenY}`
    if (now !== place) tell('layout')
    place = now
  })

  page.addEventListener('load', () => {
    const idle = new page.IdleDetector()
    const tellLock = () => toMain(JSON.stringify({ report: 'lock', isLocked: idle.screenState === 'locked' }))
    idle.addEventListener('change', tellLock)
    // The detector also reports an idle user, and accepts no threshold below a minute.
    idle.start({ threshold: 60_000 }).catch(() => {})
  })

  page.addEventListener('DOMContentLoaded', () => tell('layout'))

  // Our windows never leave their page. What the page starts itself, such as a link, ends here.
  let isReloading = false
  page.navigation?.addEventListener('navigate', (event: any) => {
    if (event.destination.sameDocument || event.downloadRequest !== null) return
    if (event.navigationType !== 'reload') return event.preventDefault()
    isReloading = true
    page.setTimeout(() => (isReloading = false), 1000)
  })
  // The main process decides about the rest: the close button, "back", a foreign window that moves its opener.
  page.addEventListener('beforeunload', (event: any) => {
    if (!isReloading) event.preventDefault()
  })
}
