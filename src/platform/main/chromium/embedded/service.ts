/** Answers what pages ask for their embedded views. The code of a view is loaded when the first one opens. */
import '../../../common/embedded-view'
import { handle, on } from '../../channels'
import type { DevtoolsPipe } from '../devtools-pipe'
import type { ChromiumView } from './view'

export function serveEmbeddedViews(pipe: DevtoolsPipe, targetOfWindow: (id: number) => string) {
  const views = new Map<string, ChromiumView>()
  let closing: Promise<unknown> = Promise.resolve()

  function close(name: string) {
    const closed = views.get(name)?.close()
    views.delete(name)
    closing = Promise.all([closing, closed]).catch((error) =>
      globalThis.__log?.error('A view failed to close: ', error),
    )
  }

  handle('view/open', async (sender, frameName, script, data) => {
    const { ChromiumView } = await import('./view')
    // A view that is closing deletes its site's cookies, and would take those of the new one along.
    await closing
    const view = new ChromiumView({
      pipe,
      targetId: targetOfWindow(sender.id),
      frameName,
      script,
      data,
      onEvent: (event) => sender.send('view/event', frameName, event),
      onOrphaned: () => close(frameName),
    })
    views.set(frameName, view)
    await view.open()
  })
  on('view/command', (_sender, name, command) => views.get(name)?.command(command))
  handle('view/clearCache', (_sender, name) => views.get(name)?.clearCache())
  on('view/close', (_sender, name) => close(name))
}
