/**
 * Lays out one document in a browser process of its own. The one that shows the program's windows can print only what
 * it shows, and a document that is too much for its process takes nothing with it here.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { localFile, readToShow } from '../local-files'
import type { Bounds } from '../windows'
import type { Browser } from './browser-process'
import type { DevtoolsSession } from './devtools-pipe'
import { startTemporaryBrowser } from './temporary-browser'

const SIZE = { width: 800, height: 1000 }
/** Pictures from a network that doesn't answer are left out. */
const LOAD_LIMIT_MS = 15_000

/** The document comes from a note, and is loaded as a local file: it could show any other file in a frame. */
const ONLY_PICTURES = `<meta http-equiv="content-security-policy" content="${[
  "default-src 'none'",
  'img-src http: https: data: file: localapp:',
  "style-src 'unsafe-inline'",
  'font-src data:',
].join('; ')}">`

/** The returned object is documented in `platform/main/offscreen-document.ts`. */
export async function layOut(html: string) {
  const { browser, folder, close } = startTemporaryBrowser({ ...SIZE, firstPage: 'about:blank', isHidden: true })
  try {
    await mkdir(folder, { recursive: true })
    const file = join(folder, 'document.html')
    // The byte order mark tells the browser that the file is UTF-8.
    await writeFile(file, `\uFEFF${html.replace(/^(\s*<!doctype[^>]*>)?/i, `$&${ONLY_PICTURES}`)}`)
    const session = await pageSession(browser)
    await load(session, pathToFileURL(file).href)
    return { ...operations(session), close }
  } catch (error) {
    await close()
    throw error
  }
}

async function pageSession({ pipe, child }: Browser): Promise<DevtoolsSession> {
  child.on('error', () => {})
  const { targetId } = await pipe.browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await pipe.browser.send('Target.attachToTarget', { targetId, flatten: true })
  return pipe.session(sessionId)
}

async function load(session: DevtoolsSession, url: string) {
  await Promise.all([
    session.send('Page.enable'),
    session.send('Emulation.setScriptExecutionDisabled', { value: true }),
    session.send('Fetch.enable', { patterns: [{ urlPattern: 'localapp:*' }, { resourceType: 'Document' }] }),
  ])
  session.on('Fetch.requestPaused', async ({ requestId, request, resourceType }) => {
    if (resourceType === 'Document') {
      // The policy doesn't stop a "refresh" tag, which would put another file in the document's place.
      const answered =
        request.url === url
          ? session.send('Fetch.continueRequest', { requestId })
          : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return answered.catch(() => {})
    }
    const bytes = await readToShow(localFile(request.url))
    const answer = bytes ? { responseCode: 200, body: bytes.toString('base64') } : { responseCode: 404 }
    session.send('Fetch.fulfillRequest', { requestId, ...answer }).catch(() => {})
  })
  const loaded = new Promise((resolve) => {
    session.on('Page.loadEventFired', resolve)
    setTimeout(resolve, LOAD_LIMIT_MS).unref()
  })
  await session.send('Page.navigate', { url })
  await loaded
}

function operations(session: DevtoolsSession) {
  const bytes = ({ data }: { data: string }) => Buffer.from(data, 'base64')
  return {
    async read<T>(question: () => T): Promise<T> {
      const expression = `(${question})()`
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', { expression, returnByValue: true })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    },
    async resource(url: string) {
      const { frameTree } = await session.send('Page.getFrameTree')
      const { content, base64Encoded } = await session.send('Page.getResourceContent', {
        frameId: frameTree.frame.id,
        url,
      })
      return Buffer.from(content, base64Encoded ? 'base64' : 'utf8')
    },
    async picture(area: Bounds) {
      const clip = { ...area, scale: 1 }
      return bytes(await session.send('Page.captureScreenshot', { clip, captureBeyondViewport: true }))
    },
    async printToPdf({ landscape }: { landscape: boolean }) {
      return bytes(await session.send('Page.printToPDF', { landscape }))
    },
  }
}
