/** Joins the flows of the account dialogs: which message starts what, and what each box says and does. */
import { computed } from 'vue'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { CommonMsg } from '@/base/common/sync-messages'
import { isLogin } from '@/base/common/user'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t, type TextKey } from '@/base/texts'
import { $message } from '@/ui-kit/feedback/message'
import type { MessageHandlers } from '../global-messages'
import { AccountModalNames, AccountSubscribeEvents, LoadText, SyncSwitchStatus, type DialogName } from '../vocabulary'
import { sendLogIn, STEP_MS } from './announce-login'
import { useLogout } from './logout'
import { useModalState } from './modal-state'
import { useOthersLogin } from './others-login'
import { useSpaceFull } from './space-full'
import { useTokenExpiry } from './token-expiry'

type Button = { text: TextKey; run(): unknown }

interface Box {
  title?: TextKey
  /** Paragraphs. Their {0} and {1} are the account's name and phone. */
  texts?: TextKey[]
  confirm: Button
  /**
   * Left out where there is nothing to decline, as in the notice of a full space.
   */
  cancel?: Button
  /**
   * Set where confirming by a stray key press would cost something: it clears local data, discards
   * changes, or may carry out a pending logout.
   */
  ignoresEnter?: boolean
}

/**
 * Call it within a component's setup or another effect scope, since the flows register a watcher
 * and dispose hooks. It doesn't subscribe to anything on the global topic itself: the caller
 * passes `handlers` to useGlobalMessages().
 */
export function useAccountDialogs(showLogin: () => void) {
  // All flows share this one state, so a box shown by one flow replaces that of another. The
  // logout is created before the expiry and the full-space notice because both call into it.
  const modal = useModalState()
  const { dialogName, loadText, initModal, showOnly, showDelayLoading } = modal
  const logout = useLogout(modal)
  const expiry = useTokenExpiry(modal, logout, showLogin)
  const space = useSpaceFull(modal, logout)
  const othersLogin = useOthersLogin(modal, showLogin)

  // Closes box and overlay before the waiting switch hears its answer, so whatever the switch
  // shows in response isn't wiped.
  function answerSwitch(status: SyncSwitchStatus) {
    initModal()
    eventBus.emit(AccountSubscribeEvents.SYNC_SWITCH_EVENT, status)
  }

  // Each command has one handler. The logout's are spread first, so an entry below with the same
  // command would silently replace one of them.
  const handlers: MessageHandlers = {
    ...logout.handlers,
    [CommonMsg.TOKEN_EXPIRE]: expiry.takeExpiry,
    [CommonMsg.CLOUD_SPACE_FULL]: space.takeSpaceFull,

    // These four raise the overlay and restart its time limit. They leave an open box alone; the
    // overlay goes when an answer closes it or the limit runs out.
    [CommonMsg.CHECK_LOCAL_DATA_COMMON]: () => showDelayLoading(LoadText.DATA_CHECK_TEXT),
    [CommonMsg.CHECK_SYNCED_DATA_COMMON]: () => showDelayLoading(LoadText.DATA_CHECK_TEXT),
    [CommonMsg.CLEAR_SYNCED_LOCAL_DATA_COMMON]: () => showDelayLoading(LoadText.CLEAR_DATA_TEXT),
    [CommonMsg.CHECK_LOCAL_DATA_SINGLE]: () => showDelayLoading(LoadText.OPEN_SWITCH_TEXT),
    [CommonMsg.FINISH_CLEAR_ALL_LOCAL_DATA_COMON]: initModal,
    [CommonMsg.CLOSE_TIPS_COMMON]: initModal,
    [CommonMsg.SYNC_NOTIFI_CLOSE]() {
      $message.error(t('home.sync-service-disconnected'))
      commonLog('[SYNC_NOTIFI_CLOSE]')
      // Closing the box or overlay also makes the logout's watcher reset its modes, so a logout
      // that was broken off here doesn't claim a later answer about local data.
      answerSwitch(SyncSwitchStatus.DO_CANCEL)
    },
    [CommonMsg.IS_HAS_LOCAL_DIRTY_DATA_SINGLE]({ exdata }) {
      // "0" turns the switch on after 200 ms without a question; any other value, even a missing
      // one, asks first. The status travels as setTimeout's extra argument.
      if (exdata === '0') setTimeout(answerSwitch, STEP_MS, SyncSwitchStatus.DO_OPEN)
      else showOnly(AccountModalNames.SWITCH_TIPS)
    },

    [CommonMsg.COVER_INSTALL_LOGIN_IN]: sendLogIn,
    [CommonMsg.LOGIN_SUCCESS_HANDLE]() {
      commonLog('[LOGIN_SUCCESS_HANDLE]')
      // Closes the boxes that a login settles, such as the expiry's. A logout question stays open.
      expiry.closeQuestions()
      sendLogIn()
    },
    // The order does no harm: LOGIN is emitted 200 ms later, when box and overlay are already
    // gone.
    [CommonMsg.FINISH_CLEAR_SYNCED_LOCAL_DATA_COMON_LOGIN]() {
      sendLogIn()
      initModal()
    },
    [CommonMsg.FINISH_CLEAR_ALL_LOCAL_DATA_COMON_LOGIN]() {
      initModal()
      // Without a stored login, sendLogIn() would fall back to the store's openId and announce a
      // login all the same.
      if (isLogin()) sendLogIn()
      else commonLog('[FINISH_CLEAR_ALL_LOCAL_DATA_COMON_LOGIN][CLOSE LOGIN MODAL]')
    },
    // Nothing waits for this message: the login was announced after the save command had gone out,
    // not after its result.
    [CommonMsg.FINISH_SAVE_DATA_AND_SYNC_COMMON_LOGIN]: () =>
      $message.success(t('home.ben-di-shu-ju-tong-bu-cheng-gong')),
    [CommonMsg.USER_APPDATA_CHANGE](message) {
      // The payload isn't logged: it may hold the account.
      commonLog(`CommonMsg.USER_APPDATA_CHANGE :${JSON.stringify({ ...message, exdata: undefined })}`)
      eventBus.emit(EVENT_BUS_ENUM.INIT_USERINFO)
    },
  }

  const confirmation: Box = {
    title: 'home.que-ren-tui-chu-deng-lu-ma',
    confirm: { text: 'home.log-out', run: logout.confirmLogOut },
    cancel: { text: 'home.qu-xiao', run: logout.cancelLogOut },
  }
  // Declining is a full logout, not a mere closing of the box. In the web build the expiry's box
  // swaps the action for putOff(), because the page keeps its account there.
  const notNow: Button = { text: 'home.login-not-now', run: logout.confirmLogOut }

  const boxes: Partial<Record<DialogName, Box>> = {
    [AccountModalNames.CONFIRM_LOGOUT]: confirmation,
    [AccountModalNames.FULL_LOAD_LOGOUT_MODAL]: { ...confirmation, texts: ['home.stop-sync-data-query'] },
    [AccountModalNames.CHECK_SYNC_MODAL]: {
      title: 'home.shi-fou-tong-bu-ben-di-shu-ju',
      texts: ['home.sync-now-query', 'home.sync-now-explain'],
      confirm: { text: 'home.sync-now', run: logout.doSyncLocalData },
      cancel: { text: 'home.save-local', run: () => showOnly(AccountModalNames.CONFIRM_LOGOUT) },
    },
    [AccountModalNames.SWITCH_TIPS]: {
      texts: ['home.cloud-sync-ensure'],
      confirm: { text: 'home.que-ren-kai-qi', run: () => answerSwitch(SyncSwitchStatus.DO_OPEN) },
      cancel: { text: 'home.qu-xiao', run: () => answerSwitch(SyncSwitchStatus.DO_CANCEL) },
    },
    [AccountModalNames.TOKEN_EXPIRE_MODAL]: {
      title: 'home.login-expire',
      texts: ['home.account-expire'],
      confirm: { text: 'home.login-now', run: expiry.doRelist },
      cancel: isWeb ? { ...notNow, run: expiry.putOff } : notNow,
    },
    clearLocalData: {
      title: 'home.clear-all-data-query',
      texts: ['home.clear-all-data-explain'],
      confirm: { text: 'home.clear-all-data', run: expiry.clearLocalData },
      cancel: notNow,
      ignoresEnter: true,
    },
    // Escape takes the second button, which loses nothing.
    othersLogin: {
      texts: ['home.another-account'],
      confirm: { text: 'home.discard-changes', run: othersLogin.startAnew },
      cancel: { text: 'home.login-now', run: othersLogin.signInAgain },
      ignoresEnter: true,
    },
    spaceFull: {
      title: 'home.yun-kong-jian-bu-zu',
      confirm: { text: 'home.bingo', run: space.onCloudSpaceFullConfirm },
      ignoresEnter: true,
    },
  }

  // Undefined when no box is open, since the empty name has no entry. A new dialog name needs one
  // in `boxes`, or nothing will show for it.
  const box = computed(() => boxes[dialogName.value])
  return { handlers, dialogName, box, loadText, noTipForLater: space.noTipForLater, askToClear: expiry.askToClear }
}
