/** Works the page global `FileManager` from a test. */
import type { Page } from 'puppeteer-core'
import { until } from './program.ts'

/** A finished record, as far as it is plain data. */
export type Finished = Record<string, string>

/**
 * Gives the page `finish(Queue, options)`, which runs a queue and resolves with its records, one for each `onFinish`,
 * and `pick()`, which gives the files that `choose` has chosen.
 */
export async function reachFileManager(page: Page) {
  await until(() => page.evaluate('Boolean(globalThis.FileManager?.FileUpload)'), 'FileManager')
  await page.evaluate(`
    document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'pick', multiple: true }))
    globalThis.pick = () => [...document.querySelector('#pick').files]
    globalThis.finish = (Queue, options) => new Promise((resolve) => {
      const records = []
      const count = (options.files ?? options.srcs ?? options.metaInfos).length
      globalThis.queue = new FileManager[Queue]({ ...options, onFinish(record, data) {
        records.push({ ...record, file: null, cancelTokenSource: null, originSrc: null, dataSize: data?.size })
        if (records.length === count) setTimeout(() => resolve(records.sort((a, b) => a.index - b.index)))
      } })
      queue.start()
    })`)
  return {
    choose: async (...paths: string[]) => (await page.$('input#pick'))!.uploadFile(...paths),
    /** `options` as data, or as the code that makes them in the page. */
    finish: (queue: string, options: string | object) =>
      page.evaluate(
        `finish('${queue}', ${typeof options === 'string' ? options : JSON.stringify(options)})`,
      ) as Promise<Finished[]>,
  }
}
