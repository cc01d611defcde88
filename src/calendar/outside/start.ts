/** Brings the outside calendars to life: their listeners, their store, their clients, and their place in the cache. */
import { cachedLists } from '../cache/cached-lists'
import { whenWorthRetrying } from '../database'
import { caldavData } from './caldav-data'
import { logFailure } from './helpers'
import { receiveLogins } from './login/login-receiver'
import { followServiceReports } from './service-reports'
import { accountCrypto } from './store/account-crypto'
import { caldavDB, webTables } from './store/caldav-db'
import { syncList } from './sync-list'

let opening: Promise<void> | undefined

async function open() {
  await webTables?.openDb()
  await accountCrypto.init()
  await syncList.open({
    tables: caldavDB,
    handleMany: (changes) => webTables!.handleMany(changes),
    setCaldavData: () => caldavData.setCaldavData(),
    pushPending: () => caldavDB.pushPending(),
  })
  await caldavData.setCaldavData()
}

/** Never rejects. After a failure it tries again by itself: the sync service may not have made its tables yet. */
export function openOutsideCalendars(): Promise<void> {
  if (!cachedLists.caldavData) {
    cachedLists.caldavData = caldavData
    receiveLogins(openOutsideCalendars)
    if (!webTables) followServiceReports()
  }
  return (opening ??= open().catch((error) => {
    opening = undefined
    logFailure('The outside calendars are not loaded')(error)
    void whenWorthRetrying().then(openOutsideCalendars)
  }))
}
