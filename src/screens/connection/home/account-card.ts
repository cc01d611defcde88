/** The account card of the start screen: whose account is used, and what a click on it opens. */
import { computed, ref, useTemplateRef, watch } from 'vue'
import { useBusEvent } from '@/base/listeners'
import { UPDATE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import { once, send } from '@/platform/channels'
import { avatarAddress, AvatarManager } from '@/state/avatar'
import { useCommonStore } from '@/state/common-store'
import { hasAccount } from '@/state/logged-in'
import { checkNetwork } from '../../account/check-network'

/** The view has the login dialog as `login_dialog`. */
export function useAccountCard() {
  const store = useCommonStore()
  const loginDialog = useTemplateRef<{ show(): void }>('login_dialog')
  /** Where the account's picture is kept on this computer. */
  const smallAvatar = ref('')
  const showAccountDialog = ref(false)

  const avatarImg = computed(() => avatarAddress(smallAvatar.value, store.userInfo.smallAvatar))
  const accountName = computed(() => {
    const { token, nickName, phone, email } = store.userInfo
    if (!token && !hasAccount()) return t('home.login-quor')
    // Of a login the store knows the name a moment later. Offline, the database may know nothing but the login.
    return nickName || phone || email || t('home.account-center')
  })

  function clickAvatar() {
    if (hasAccount()) openAccount()
    else if (checkNetwork()) loginDialog.value?.show()
    checkUpdateRedDot()
    eventBus.emit(EVENT_BUS_ENUM.HAS_UPDATE_READOT)
    eventBus.emit(EVENT_BUS_ENUM.APP_UPDATE_MESSAGES, true)
    eventBus.emit(EVENT_BUS_ENUM.GET_SPACE_FULL_INFO)
    eventBus.emit(EVENT_BUS_ENUM.CLICK_MEUN_EXPAND_OR_REDUCE, false)
    eventBus.emit(EVENT_BUS_ENUM.SEND_MESSAGE_LISTEN_SPACE)
  }

  function openAccount() {
    showAccountDialog.value = true
    const { smallAvatar: address } = store.userInfo
    // The picture's file may be missing. An event says when it has been downloaded again.
    if (!isWeb && !smallAvatar.value && address) void AvatarManager.checkAvatar(address)
  }

  useBusEvent(EVENT_BUS_ENUM.OPEN_LOGIN_DIALOG, clickAvatar)
  useBusEvent(EVENT_BUS_ENUM.CLOSE_ACCOUNT_DIALOG, () => (showAccountDialog.value = false))
  useBusEvent(EVENT_BUS_ENUM.SET_LOCAL_SMALL_AVATAR, (path) => (smallAvatar.value = path))
  useBusEvent(EVENT_BUS_ENUM.CLEAR_LOCAL_SMALL_AVATAR, () => (smallAvatar.value = ''))
  watch(
    () => store.userInfo.token,
    (token) => (showAccountDialog.value &&= Boolean(token)),
  )

  return { avatarImg, accountName, smallAvatar, showAccountDialog, clickAvatar }
}

function checkUpdateRedDot() {
  if (isWeb) return
  once(UPDATE_MESSAGE_ENUM.UPDATE_MESSAGE, ({ test }) => useCommonStore().HAS_UPDATER_RED_DOT(test === true))
  send(UPDATE_MESSAGE_ENUM.CHECK_FOR_UPDATE)
}
