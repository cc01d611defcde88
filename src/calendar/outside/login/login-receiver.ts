/** Stores the account of a login, and has the user log in again when a provider refuses the stored credentials. */
import { nextTick } from 'vue'
import { isWeb } from '@/base/common/build'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { $confirm } from '@/ui-kit/dialogs/confirm'
import { showToast } from '@/ui-kit/feedback/message'
import { isSameId, type RecordId } from '../../common/records'
import { AGAIN_LOGIN_KEY, type LoginRequest } from '../bus-events'
import {
  AccountStatus,
  DEFAULT_FREQUENCY,
  withoutCredentials,
  type NewAccount,
  type OutsideAccount,
} from '../common/records'
import { logFailure } from '../helpers'
import { caldavDB } from '../store/caldav-db'
import { syncList } from '../sync-list'
import { NOT_ADDED } from './caldav-login-check'
import { LoginRefusal, OAUTH_LOGINS } from './oauth-login'

/** `whenOpen` settles once accounts can be stored. */
export function receiveLogins(whenOpen: () => Promise<unknown>) {
  eventBus.on('CALDAV_LOGIN', async ({ source, account, isRepeated }: LoginRequest) => {
    try {
      const signedIn = account ?? (await OAUTH_LOGINS[source]?.())
      if (!signedIn) return
      await whenOpen()
      await keep(signedIn, isRepeated)
    } catch (error) {
      logFailure(`A ${source} login`)(error)
      showToast(error instanceof LoginRefusal ? error.message : NOT_ADDED)
    }
  })
  eventBus.on('CALDAV_ACCOUNT_FAIL', ({ _id }, isFromSyncService) => {
    const account = syncList.get(_id)?.account
    if (account && isFromSyncService) account.status = AccountStatus.REFUSED
    if (account) askForLogin(account).catch(logFailure("A refused account's status"))
  })
}

async function keep(account: NewAccount & { _id?: RecordId }, isRepeated = false) {
  const namesake = syncList.accounts.find(
    (known) => known.account === account.account && known.source === account.source,
  )
  // The login to an account whose credentials were refused is a repeated one, wherever the user began it.
  const renewed = syncList.get(namesake && (namesake.status || isRepeated) ? namesake._id : account._id)
  const isTaken = renewed ? namesake && !isSameId(namesake._id, renewed.account._id) : await caldavDB.isLogin(account)
  if (isTaken) throw new LoginRefusal('该账号已添加')

  if (renewed) {
    const { _id, frequency } = renewed.account
    const record = { ...renewed.account, ...account, _id, frequency }
    await caldavDB.updateRefreshToken(record)
    renewed.renew(record)
  } else await caldavDB.insertAccount({ frequency: DEFAULT_FREQUENCY, ...account })

  showToast(renewed ? '登录成功' : '添加成功', 'success')
  eventBus.emit('CALDAV_LOGIN_FINISH')
  // By then the account list has taken the form's place.
  await nextTick()
  if (!renewed) eventBus.emit('CALDAV_SYNC_START')
}

/** While a provider is down, every sync fails. The question comes once, and again after one that has worked. */
const lastSyncAtQuestion = new WeakMap<OutsideAccount, number>()

async function askForLogin(account: OutsideAccount) {
  const isRefused = account.status === AccountStatus.REFUSED
  const lastSync = account.lastSyncTime ?? 0
  const isAsked = lastSyncAtQuestion.get(account) === lastSync
  lastSyncAtQuestion.set(account, lastSync)
  if (isRefused || !isAsked) {
    const question = { title: '登录凭证过期', content: `请重新登录账号 ${account.account}，以继续同步日程。` }
    $confirm.open(
      { ...question, btnList: [{ text: '重新登录', key: 'yes' }] },
      (key) => key === 'yes' && logInAgain(account),
    )
  }
  // On the desktop the sync service keeps the status.
  if (isRefused && isWeb) await caldavDB.updateRefreshToken(account)
}

function logInAgain(account: OutsideAccount) {
  if (OAUTH_LOGINS[account.source]) return eventBus.emit('CALDAV_LOGIN', { source: account.source, isRepeated: true })
  sessionStorage.setItem(AGAIN_LOGIN_KEY, JSON.stringify(withoutCredentials(account)))
  eventBus.emit(EVENT_BUS_ENUM.OPEN_SETUP_DIALOG, { name: '日历', key: 'calendar' })
  eventBus.emit(EVENT_BUS_ENUM.SWITCH_PAGE, { key: 'account-caldav' })
}
