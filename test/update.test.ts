/** Goes through an update of the program as its user does. What the main process tells about it is put in. */
import { afterEach, test } from 'vitest'
import { shows, startAmongStandIns, type World } from './connected-program'

let world: World
afterEach(() => world.stop())

const info = { version: '2.0.0', upgradeWay: 1, files: { size: 2 ** 20 }, releaseNotes: '{"en_US":"Faster"}' }

test('a download goes on after Escape was pressed by mistake, and then a restart is offered', async () => {
  world = await startAmongStandIns()
  const { page, click } = world
  const told = (channel: string, message: object) =>
    page.evaluate(`__shellReceive(${JSON.stringify(JSON.stringify({ channel, args: [message] }))}, true)`)

  await told('APP_UPDATE_MESSAGE', { test: true, info })
  await click('Update')
  await shows(page, '.update__progress', ['Downloading…'])
  await page.keyboard.press('Escape')
  await click('Continue')
  await told('DOWNLOADED', { info: { ...info, downloadedFile: '/updates/2.exe' }, falg: true })
  await shows(page, '.update h2', ['v2.0.0 download complete'])
})
