/** What the program's own pages may load and run: local media of any size, and no script but their own. */
import { closeSync, copyFileSync, ftruncateSync, openSync, readFileSync, writeFileSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { localAddress, readableAddress } from '@/platform/common/local-address'
import { Program } from './program'

const CLIP = join(import.meta.dirname, 'fixtures/red-then-blue.mp4')

let program: Program
beforeAll(async () => (program = await Program.start()))
afterAll(() => program.stop())

/**
 * Runs `body` as an async function in the page and resolves with what it returns. `next` waits for
 * one event of an element and rejects if the element reports an error first, so a medium that
 * fails to load ends the test at once instead of leaving it to time out.
 */
const inPage = (body: string) =>
  program.page.evaluate(`(async () => {
    const next = (target, event) => new Promise((resolve, reject) => {
      target.addEventListener(event, resolve)
      target.addEventListener('error', () => reject(new Error('failed to load')))
    })
    ${body}
  })()`)

/** The clip with 500 MB of padding before its index, which stands last. The padding takes no room on the disk. */
function writeLargeClip(path: string) {
  const PADDING = 500_000_000
  const clip = readFileSync(CLIP)
  // A box of an MP4 file begins with its four-byte size, followed by its name, so the index starts
  // four bytes before the name.
  const indexAt = clip.indexOf('moov') - 4
  const file = openSync(path, 'w')
  // The size must come to exactly eight hex digits: 500,000,000 gives 1dcd6500. A padding below
  // 268,435,456 would give fewer and spoil the header.
  writeSync(file, Buffer.concat([clip.subarray(0, indexAt), Buffer.from(`${PADDING.toString(16)}66726565`, 'hex')]))
  // The size of the padding includes its own header, so the index belongs at `indexAt + PADDING`.
  // Extending the file leaves a hole instead of writing zeros.
  ftruncateSync(file, indexAt + PADDING)
  // What stood before the index keeps its place in the file, so the positions that the index holds
  // for it stay right.
  writeSync(file, clip, indexAt, clip.length - indexAt, indexAt + PADDING)
  closeSync(file)
}

test('a video of 500 MB with an awkward name seeks, and its picture can be read back', async () => {
  const path = join(program.data, 'Clip #1 100% 拓?.mp4')
  writeLargeClip(path)
  // Gives code and doesn't run it. The code declares `video`, which the code after it in the same
  // `inPage` call can use.
  const seek = (url: string) => `
    const video = Object.assign(document.createElement('video'), { src: ${JSON.stringify(url)} })
    await next(video, 'loadeddata')
    video.currentTime = 3
    await next(video, 'seeked')`
  // Some callers leave out the first slash.
  expect(await inPage(`${seek(localAddress(path.slice(1)))}; return video.duration`)).toBe(4)
  // Reading pixels throws if the picture taints the canvas, hence the readable address. At second
  // 3 the clip is blue: pure blue gives 255 - 0 = 255, while black gives 0 and red -255.
  await inPage(`${seek(readableAddress(localAddress(path)))}
    const canvas = new OffscreenCanvas(1, 1).getContext('2d')
    globalThis.blueness = () => {
      canvas.drawImage(video, 0, 0)
      const [red, , blue] = canvas.getImageData(0, 0, 1, 1).data
      return blue - red
    }`)
  // The frame may be presented a moment later; until then the video is drawn black.
  await expect.poll(() => inPage('return blueness()')).toBeGreaterThan(200)
})

test('a local picture shows in a frame of the page too', async () => {
  // Unless the name is encoded, `#2` would be cut off as a fragment and `%41` would be read as the
  // letter A.
  const path = join(program.data, 'Logo #2 %41.svg')
  copyFileSync('static/logo.svg', path)
  await inPage(`
    const frame = Object.assign(document.createElement('iframe'), { srcdoc: '<p>' })
    await next(document.body.appendChild(frame), 'load')
    const picture = Object.assign(frame.contentDocument.createElement('img'), { src: ${JSON.stringify(localAddress(path))} })
    await next(picture, 'load')`)
})

test('markup runs nothing: no event attribute, no inline script, no local file', async () => {
  const [script, page] = ['attachment.js', 'attachment.html'].map((name) => join(program.data, name))
  writeFileSync(script!, 'top.ran.push("file")')
  writeFileSync(page!, '<script>top.ran.push("page")</script>')
  // Each way of running a script would push its own word, so a failure names the one that ran. The
  // picture is bound to fail, which is why `allSettled` is used, and the list is read only after
  // the frames have loaded. Compiling WebAssembly has to work, since a refusal would reject the
  // whole call.
  const ran = await inPage(`
    top.ran = []
    const box = document.body.appendChild(document.createElement('div'))
    box.innerHTML = \`<img src="missing" onerror="top.ran.push('attribute')">
      <iframe srcdoc="<script>top.ran.push('inline')</script><script src='${readableAddress(localAddress(script!))}'></script>"></iframe>
      <iframe src="${readableAddress(localAddress(page!))}"></iframe>\`
    await Promise.allSettled([...box.children].map((element) => next(element, 'load')))
    await WebAssembly.compile(new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0]))
    return top.ran`)
  expect(ran).toEqual([])
})

test('a request with a body too large for the pipe fails by itself, and the program goes on', async () => {
  // The second fetch shows that the failure stayed with the one request and the program still
  // answers.
  const outcome = await inPage(`
    const body = new Blob([new Uint8Array(40_000_000)])
    const failure = await fetch('/logo.svg', { method: 'POST', body }).catch((error) => error.name)
    return [failure, (await fetch('/logo.svg')).status]`)
  expect(outcome).toEqual(['TypeError', 200])
})
