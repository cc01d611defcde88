/*
 * Runs event operations by name against a test database, then reads `caldavEvent` directly, so
 * that what is stored is checked apart from what the calls return. Both tests share one `file`, so
 * rows outlive the test that wrote them. The second test therefore empties the events first, and
 * its DROP TABLE needs the edits table, which the calls of the first have made sure of.
 */
import { expect, test } from 'vitest'
import { Pending } from '../../common/records'
import { callByName, testCalendar } from '../../testing/main/calendar'

const { file } = testCalendar()

test('a change brings back an event that the sync service has removed meanwhile, and moves no other', async () => {
  const change = (localId: string, accountURL?: string) =>
    callByName('updateEvent', { localId, accountURL, content: 'new' }, 'caldav')
  await callByName('addEvent', { localId: 'known', accountURL: 'home', content: 'old' }, 'caldav')
  await change('known', 'work')
  await change('removed', 'work')
  // With neither a stored row nor an `accountURL`, there is no calendar to put the event in, so
  // nothing is inserted.
  await change('deleted too')
  expect(file.prepare('SELECT localId, accountURL, content FROM caldavEvent').all()).toEqual([
    { localId: 'known', accountURL: 'home', content: 'new' },
    { localId: 'removed', accountURL: 'work', content: 'new' },
  ])
})

test("refused changes leave no mark that the sync service doesn't know, and a refused new event is not sent again", async () => {
  const marks = () => file.prepare('SELECT localId, synced FROM caldavEvent ORDER BY localId').all().map(Object.values)
  const pending = async () =>
    ((await callByName('getEventList', { isPending: true }, 'caldav')) as { localId: string }[]).map(
      (row) => row.localId,
    )
  const refuse = (localId: string) => callByName('updateEvent', { localId, synced: Pending.REFUSED }, 'caldav')
  // As an earlier version has left them.
  file.exec(`DROP TABLE UnsentEdits; DELETE FROM caldavEvent; INSERT INTO caldavEvent (localId, etag, synced, content, accountURL)
    VALUES ('new', NULL, 4, '', 'home'), ('theirs', 'a', 4, '', 'home')`)
  // `pending()` has to come first: it makes the edits table anew, and only that replaces the marks
  // of 4. 'new' has no etag and becomes 1, 'theirs' has one and becomes 0.
  expect([await pending(), marks()]).toEqual([
    ['new'],
    [
      ['new', 1],
      ['theirs', 0],
    ],
  ])
  await callByName('updateEvent', { localId: 'theirs', synced: Pending.UPDATE, edits: {} }, 'caldav')
  expect(await pending()).toEqual(['new', 'theirs'])
  await Promise.all(['new', 'theirs'].map(refuse))
  expect([await pending(), marks()[1]]).toEqual([[], ['theirs', 0]])
  await callByName('updateEvent', { localId: 'new', synced: Pending.UPDATE, edits: {} }, 'caldav')
  expect(await pending()).toEqual(['new'])
})
