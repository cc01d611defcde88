import { expect, test } from 'vitest'
import { callByName, testCalendar } from '../../testing/main/calendar'

test('a change brings back an event that the sync service has removed meanwhile, and moves no other', async () => {
  const { file } = testCalendar()
  const change = (localId: string, accountURL?: string) =>
    callByName('updateEvent', { localId, accountURL, content: 'new' }, 'caldav')
  await callByName('addEvent', { localId: 'known', accountURL: 'home', content: 'old' }, 'caldav')
  await change('known', 'work')
  await change('removed', 'work')
  await change('deleted too')
  expect(file.prepare('SELECT localId, accountURL, content FROM caldavEvent').all()).toEqual([
    { localId: 'known', accountURL: 'home', content: 'new' },
    { localId: 'removed', accountURL: 'work', content: 'new' },
  ])
})
