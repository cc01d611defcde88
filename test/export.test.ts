/*
 * Calls export and picture compression through the page's bridge in a running program, and checks
 * the results by their file signatures. `call` shortens binary answers inside the page, so only a
 * few characters travel back to the test, while lists of paths come back whole.
 */
import { readFileSync } from 'node:fs'
import sharp from 'sharp'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { Program } from './program'

let program: Program
afterEach(() => program.stop())

interface Page {
  hybridBridgeAsync(name: string, data: unknown): Promise<{ code: number; data: Uint8Array | string[] }>
}

const call = (name: string, request: unknown) =>
  program.page.evaluate(
    async (method, data) => {
      const text = (bytes: Uint8Array) => String.fromCharCode(...bytes)
      const answer = await (globalThis as never as Page).hybridBridgeAsync(method, data)
      const { code, data: result } = answer
      // Keeps the first five bytes and the five that begin six before the end. A PDF ending in
      // `%%EOF` and a newline thus gives '%PDF-' and '%%EOF'.
      return { code, data: Array.isArray(result) ? result : [0, -6].map((at) => text(result.slice(at).slice(0, 5))) }
    },
    name,
    request,
  )

test('a page gets documents and smaller pictures from the built program', async () => {
  program = await Program.start()
  // Too large for one message to the page.
  const noise = join(program.data, 'noise.png')
  // Noise hardly compresses, so the PNG stays near its raw size of 1500 × 1500 × 3 = 6.75 million
  // bytes.
  const background = { background: 'red', noise: { type: 'gaussian', mean: 128, sigma: 60 } } as const
  await sharp({ create: { width: 1500, height: 1500, channels: 3, ...background } }).toFile(noise)
  const [pdf, word] = await Promise.all([
    call('triggerExportFile', { contentStr: `<img src="localapp://${noise}">`, type: 'pdf' }),
    call('triggerExportFile', { contentStr: '<h1>Title</h1>', type: 'word' }),
  ])
  expect(pdf).toEqual({ code: 0, data: ['%PDF-', '%%EOF'] })
  expect(word).toEqual({ code: 0, data: [expect.stringMatching(/^PK/), expect.anything()] })

  const picture = join(program.data, 'a.png')
  await sharp({ create: { width: 10, height: 10, channels: 3, background: 'red' } }).toFile(picture)
  const { data } = await call('imagesCompress', { imgUrls: [picture], tempId: 't' })
  // A PNG file carries these three letters in its bytes 1 to 3, after a first byte that isn't
  // text.
  expect(readFileSync(data[0]!).subarray(1, 4).toString()).toBe('PNG')
})
