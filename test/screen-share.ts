/** Works the screen share of the web build's page from a test or a bench. */
import type { Page } from 'puppeteer-core'

/** The page must show `/screenshare`. */
export async function shareScreen(page: Page, address: string) {
  await page.locator('#phone-address').fill(address)
  await page.click('.share-page form button')
  await untilPlaying(page)
}

/** Resolves once that many further frames have been shown. */
export async function untilPlaying(page: Page, frames = 3) {
  await page.waitForSelector('.screen-share video')
  await page.evaluate(`(async () => {
    const video = document.querySelector('.screen-share video')
    for (let shown = 0; shown < ${frames}; shown++) await new Promise((next) => video.requestVideoFrameCallback(next))
  })()`)
}

/** Drags files from the disk to the middle of the picture, as the system would. */
export async function dropOnPicture(page: Page, files: string[]) {
  const point = await (await page.$('.screen-share video'))!.clickablePoint()
  const data = { items: [], files, dragOperationsMask: 1 }
  await page.mouse.dragEnter(point, data)
  await page.mouse.dragOver(point, data)
  await page.mouse.drop(point, data)
}
