/*
 * Checks that a page can learn the local path of a file chosen in an input, by asking the running
 * program over the page's own message link. `ASK` passes the name of a global, so the files have
 * to be stored there first.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Program } from './program'

let program: Program
beforeAll(async () => (program = await Program.start()))
afterAll(() => program.stop())

/** Asks for the paths of `globalThis.chosen` over the page's own link, and waits for the answer. */
const ASK = `new Promise((answered) => {
  const receive = __shellReceive
  __shellReceive = (text) => {
    const { request, answer } = JSON.parse(text)
    if (request === 'test') answered(answer)
    else receive(text)
  }
  __shellLink.post(JSON.stringify({ channel: 'page/localPaths', args: ['chosen'], request: 'test' }))
})`

test('a page is told the local paths of the files that the user gives it', async () => {
  const { page } = program
  await page.evaluate(
    'document.body.append(Object.assign(document.createElement("input"), { type: "file", id: "files" }))',
  )
  const input = await page.waitForSelector('input#files')
  await input!.uploadFile(import.meta.filename)
  // Run as a string in the page, because File objects can't be handed over from the test.
  await page.evaluate('globalThis.chosen = [...document.querySelector("#files").files]')
  expect(await page.evaluate(ASK)).toEqual([import.meta.filename])
})
