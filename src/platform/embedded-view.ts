/**
 * Shows a foreign site in a frame of one of our pages, also a site that forbids framing, with working cookies and with a
 * start script of ours in each of its pages (see `embedded-guest.ts`). The site's cookies end with the view.
 */
import { invoke, on, send } from './channels'
import type { ViewCommand, ViewEvent } from './common/embedded-view'

type Happening = Exclude<ViewEvent, { type: 'message' }>

export interface ViewOptions {
  url: string
  /** The address of the bundled start script. */
  preload: string
  /** What the start script finds as `host.data`. */
  data: unknown
  onEvent(event: Happening): void
  /** By channel: all that the start script can reach. A handler's result answers the script's request. */
  handlers: Record<string, (arg: never) => unknown>
}

export interface EmbeddedView {
  command(command: ViewCommand): void
  clearCache(): Promise<void>
  close(): void
}

/** Without pop-ups, dialogs, downloads, and the right to move our own page. */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms'

/** Puts the view's frame into the container. A failure to open is reported as the event "failed". */
export function openView(container: HTMLElement, label: string, options: ViewOptions): EmbeddedView {
  const name = `view-${crypto.getRandomValues(new Uint32Array(4)).join('-')}`
  // A `title` would show as a tooltip all over the site's page.
  const frame = Object.assign(document.createElement('iframe'), { name, ariaLabel: label })
  frame.setAttribute('sandbox', SANDBOX)
  container.append(frame)

  const command = (each: ViewCommand) => send('view/command', name, each)

  async function take(event: ViewEvent) {
    if (event.type !== 'message') return options.onEvent(event)
    const { channel, arg, request } = event
    const handle = async () => Object.hasOwn(options.handlers, channel) && options.handlers[channel]!(arg as never)
    if (request === undefined) return handle()
    await handle().then(
      (answer) => command({ type: 'answer', request, answer }),
      (error: unknown) => command({ type: 'answer', request, error: String(error) }),
    )
  }

  async function load() {
    const script = await (await fetch(options.preload)).text()
    if (!frame.isConnected) return
    await invoke('view/open', name, script, options.data)
    frame.src = options.url
  }

  const stopListening = on('view/event', (other, event) => other === name && void take(event))
  const loading = load().catch((error: unknown) => {
    if (frame.isConnected) options.onEvent({ type: 'failed', code: 'NOT_OPENED', description: String(error) })
  })

  return {
    command,
    clearCache: () => invoke('view/clearCache', name),
    close() {
      stopListening()
      frame.remove()
      void loading.then(() => send('view/close', name))
    },
  }
}
