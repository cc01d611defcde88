/** Opens the build for browsers in a plain browser, on a site of its own, with no main process behind it. */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import os from 'node:os'
import { extname, join } from 'node:path'
import { launch, type Browser, type HTTPRequest } from 'puppeteer-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '@/platform/main/chromium/find-browser'
import { until } from './program'

const TYPES: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }
const FOLDER = '/suite/'

let files: string
let site: Server
let origin: string
let browser: Browser

beforeAll(async () => {
  files = mkdtempSync(join(os.tmpdir(), 'tolvane-web-'))
  await build({ configFile: 'vite.config.ts', mode: 'web', logLevel: 'warn', build: { outDir: files } })
  site = createServer(({ url = '' }, response) => {
    const { pathname } = new URL(url, 'http://site')
    if (!pathname.startsWith(FOLDER)) return response.end('The web site')
    const file = pathname.slice(FOLDER.length) || 'index.html'
    response.setHeader('content-type', TYPES[extname(file)] ?? 'text/plain')
    response.end(readFileSync(join(files, file)))
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => site.once('listening', resolve))
  origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  browser = await launch({ executablePath: findBrowser(), args: ['--no-sandbox'] })
})

afterAll(async () => {
  await browser?.close()
  site?.close()
  rmSync(files, { recursive: true, force: true })
})

/** Opens the program for somebody whose login the account server knows by its cookies, or doesn't know. */
async function open(login: object | undefined) {
  const page = await browser.newPage()
  const errors: unknown[] = []
  page.on('pageerror', (error) => errors.push(error))
  const allowed = {
    'access-control-allow-origin': origin,
    'access-control-allow-credentials': 'true',
    'access-control-allow-headers': 'content-type,source,token,userid,version',
  }
  const replies: Record<string, unknown> = { getUserCookie: login, getHomeFunSort: '["connection","note"]' }
  function answer(request: HTTPRequest) {
    const isFile = request.method() === 'GET' && /^data:|^http:/.test(request.url())
    if (isFile) return request.continue()
    const data = replies[request.url().split('/').at(-1)!] ?? {}
    return request.respond({
      contentType: 'application/json',
      headers: allowed,
      body: JSON.stringify({ code: 0, data }),
    })
  }
  await page.setRequestInterception(true)
  page.on('request', (request) => void answer(request).catch(() => {}))
  await page.goto(`${origin}${FOLDER}?openid=ann`)
  return { page, errors }
}

test('somebody who is logged in sees their first module, and the account does not stay in the address', async () => {
  const { page, errors } = await open({
    quor_account_cookie_pexo_openid: 'ann',
    quor_account_cookie_pexo_quortoken: 't',
  })
  await page.locator('button::-p-text(Download desktop app)').wait()
  await until(() => page.url() === `${origin}${FOLDER}#/connection/index`, 'the first module')
  expect(await page.$$eval('.control--close', (buttons) => buttons.length)).toBe(0)
  expect(errors).toEqual([])
})

test('somebody whom the account server does not know is sent to the web site', async () => {
  const { page } = await open(undefined)
  await until(() => page.url() === `${origin}/`, 'the web site')
})

test('a window that a sign-in ends in hands the code to the page that opened it, and closes', async () => {
  const page = await browser.newPage()
  await page.goto(`${origin}/`)
  const heard = page.evaluate(`new Promise((resolve) => {
    const other = open('${FOLDER}?state=x&code=abc')
    addEventListener('message', async ({ data }) => {
      while (!other.closed) await new Promise((next) => setTimeout(next, 20))
      resolve(data)
    })
  })`)
  expect(await heard).toEqual({ key: 'authCode', value: 'abc' })
})
