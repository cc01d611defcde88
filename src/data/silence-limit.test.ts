/*
 * Sends requests through requestWeb to a local server, to check that the time limit counts silence
 * and not the whole duration. The path /slow gets its answer in pieces, any other path gets none.
 * XMLHttpRequest has to be gone before axios loads, which then picks its Node adapter.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { requestWeb } from './request-web'

// The simulated DOM's own requests print every error.
vi.hoisted(() => vi.stubGlobal('XMLHttpRequest', undefined))

interface Answer {
  write(text: string): void
  end(): void
}
interface Server {
  listen(port: number, host: string, done: () => void): void
  address(): { port: number }
  closeAllConnections(): void
  close(): void
}

// Pages don't have Node's types.
const { createServer } = await vi.importActual<{
  createServer(answer: (request: { url: string }, response: Answer) => void): Server
}>('node:http')

/**
 * The slow answer ends after 6 * 400 = 2400 ms, beyond the limit of 2000, though no pause exceeds
 * 400.
 */
const [LIMIT_MS, PAUSE_MS, PARTS] = [2000, 400, 6]

const server = createServer(({ url }, response) => {
  for (let part = 0; part < PARTS; part++) {
    if (url === '/slow') setTimeout(() => response.write('x'), part * PAUSE_MS)
  }
  if (url === '/slow') setTimeout(() => response.end(), PARTS * PAUSE_MS)
})
// Port 0 lets the system choose a free one.
await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
const url = `http://127.0.0.1:${server.address().port}`
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

test('a request may take longer than its limit while something moves, but not in silence', async () => {
  expect(await requestWeb({ url: `${url}/slow`, timeout: LIMIT_MS })).toBe('x'.repeat(PARTS))
  await expect(requestWeb({ url: `${url}/silent`, timeout: LIMIT_MS })).rejects.toThrow(
    `timeout of ${LIMIT_MS}ms exceeded`,
  )
})
