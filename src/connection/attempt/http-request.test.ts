// @vitest-environment node
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test } from 'vitest'
import { httpRequest } from './http-request'

/**
 * Runs `httpRequest` against a local server that hands out prepared answers and counts what it was
 * asked. `serve` sets the shared `server`, which is closed after each test.
 */
let server: Server
afterEach(() => void server?.close())

/** Answers each request with the next of these answers, and repeats the last one. */
async function serve(...answers: [status: number, body: string][]) {
  let requests = 0
  server = createServer((_request, response) => {
    // With four answers the fifth request has index 4, which is held at 3, the last one.
    const [status, body] = answers[Math.min(requests++, answers.length - 1)]!
    response.writeHead(status).end(body)
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose, so the port can be read only once the server listens.
  await new Promise((resolve) => server.once('listening', resolve))
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, count: () => requests }
}

test('goes another way when one fails, and tries again when all do', async () => {
  const { url, count } = await serve([500, ''], [404, ''], [200, 'no JSON'], [200, '{"code":"0000"}'])
  await expect(httpRequest(url, { data: {} })).resolves.toEqual({ code: '0000' })
  // Four requests are more than the three transports of one try, so a second try must have begun.
  expect(count()).toBe(4)
})

test('takes an empty answer for a text, but not for JSON', async () => {
  const { url } = await serve([204, ''])
  await expect(httpRequest(url, { responseType: 'text' })).resolves.toBe('')
  // Parsing an empty text as JSON throws, so this fails even where a transport accepts status 204.
  await expect(httpRequest(url, {}, 1)).rejects.toBeDefined()
})

test('fails without a request when it may not try, and at once when it is ended', async () => {
  const { url, count } = await serve([200, '{}'])
  await expect(httpRequest(url, {}, 0)).rejects.toBe('未知错误')
  await expect(httpRequest(url, { signal: AbortSignal.abort() })).rejects.toThrow()
  expect(count()).toBe(0)
})
