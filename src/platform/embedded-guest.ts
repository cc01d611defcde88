/**
 * The start script's side of an embedded view. It runs in the foreign page, in a script world of its own: it shares the
 * page's DOM, but none of its variables.
 */
import {
  CLOSE_EVENT,
  GUEST_DATA,
  GUEST_POST,
  GUEST_RECEIVE,
  type ViewCommand,
  type ViewEvent,
} from './common/embedded-view'

export interface ViewHost<Data> {
  data: Data
  send(channel: string, arg?: unknown): void
  invoke<Answer>(channel: string, arg?: unknown): Promise<Answer>
  on<Arg>(channel: string, listener: (arg: Arg) => void): void
}

const world = globalThis as unknown as {
  [GUEST_POST](text: string): void
  [GUEST_RECEIVE](command: ViewCommand): void
  [GUEST_DATA]: unknown
  navigation: EventTarget & { back(): void }
}

const tell = (event: ViewEvent) => world[GUEST_POST](JSON.stringify(event))

/** An adopted sheet, since the site's content policy may forbid a `<style>`. */
export function addStyle(css: string) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  document.adoptedStyleSheets.push(sheet)
}

/** Undefined in the frames inside the site's page, and on the browser's error page. */
export function connectToHost<Data>(): ViewHost<Data> | undefined {
  if (window.parent !== window.top || !location.protocol.startsWith('http')) return undefined
  const listeners = new Map<string, (arg: never) => void>()
  const waiting: PromiseWithResolvers<unknown>[] = []

  world[GUEST_RECEIVE] = (command) => {
    switch (command.type) {
      case 'back':
        return world.navigation.back()
      case 'reload':
        return location.reload()
      case 'style':
        return addStyle(command.css)
      case 'window-message':
        return window.postMessage(command.data, '*')
      case 'message':
        return listeners.get(command.channel)?.(command.arg as never)
      case 'answer':
        if (command.error) waiting[command.request]?.reject(new Error(command.error))
        else waiting[command.request]?.resolve(command.answer)
    }
  }

  addEventListener('DOMContentLoaded', () => tell({ type: 'dom-ready' }))
  addEventListener('load', () => tell({ type: 'loaded', url: location.href, isEmpty: !document.body?.children.length }))
  addEventListener(CLOSE_EVENT, () => tell({ type: 'close' }))
  world.navigation.addEventListener('currententrychange', () => tell({ type: 'navigated', url: location.href }))

  return {
    data: world[GUEST_DATA] as Data,
    send: (channel, arg) => tell({ type: 'message', channel, arg }),
    on: (channel, listener) => listeners.set(channel, listener),
    invoke<Answer>(channel: string, arg?: unknown) {
      const request = waiting.push(Promise.withResolvers()) - 1
      tell({ type: 'message', channel, arg, request })
      return waiting[request]!.promise as Promise<Answer>
    },
  }
}
