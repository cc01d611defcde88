/**
 * The page's topic broker: the sync service's messages under one topic for each data module, and the program's global
 * tips, which the message boxes of the page take up.
 */
import { commonLog } from './common/log'
import { CommonMsg, type SyncServiceMessage } from './common/sync-messages'

export enum QuorSyncSubscribeModule {
  /** Messages of the common module, and the global tips. */
  QUOR_SYNC_GLOGAL_MESSAGE = 'QUOR_SYNC_GLOGAL_MESSAGE',
  QUOR_SYNC_ALBUM_MESSAGE = 'QUOR_SYNC_ALBUM_MESSAGE',
  QUOR_SYNC_NOTE_MESSAGE = 'QUOR_SYNC_NOTE_MESSAGE',
  QUOR_SYNC_CALENDAR_MESSAGE = 'QUOR_SYNC_CALENDAR_MESSAGE',
  QUOR_SYNC_INFO_MESSAGE = 'QUOR_SYNC_INFO_MESSAGE',
  QUOR_SYNC_CUSTOM_MESSAGE = 'QUOR_SYNC_CUSTOM_MESSAGE',
}

/** A tip of the program's own, or a message of the common module with all its fields. */
export interface GlobalMessage extends Partial<Omit<SyncServiceMessage, 'exdata'>> {
  cmd: string
  exdata?: unknown
}

type Topic = `${QuorSyncSubscribeModule}`
type TopicMessage<T extends Topic> = T extends 'QUOR_SYNC_GLOGAL_MESSAGE' ? GlobalMessage : SyncServiceMessage
type Subscriber<T extends Topic> = (message: TopicMessage<T>) => void

/** Delivers synchronously, also when called from a subscriber. */
export const PubSub = {
  list: new Map<Topic, readonly Subscriber<never>[]>(),

  getInstance: () => PubSub,

  /** Subscribes until the returned function is called. */
  subscribe<T extends Topic>(topic: T, func: Subscriber<T>): () => void {
    if (typeof topic !== 'string') throw new Error('topic为字符串类型')
    if (typeof func !== 'function') throw new Error('func为函数类型')
    PubSub.list.set(topic, [...(PubSub.list.get(topic) ?? []), func])
    return () => PubSub.unsubscribe(topic, func)
  },

  /** A subscriber that fails ends the delivery, and the publisher gets its error. */
  publish<T extends Topic>(topic: T, message: TopicMessage<T>) {
    if (typeof topic !== 'string') throw new Error('topic必须是字符串类型')
    for (const func of PubSub.list.get(topic) ?? []) func.call(PubSub, message as never)
  },

  /** Removes one subscription of the function, or without a function all of the topic. */
  unsubscribe<T extends Topic>(topic: T, func?: Subscriber<T>) {
    if (typeof topic !== 'string') throw new Error('topic为字符串类型')
    if (func !== undefined && typeof func !== 'function') throw new Error('func为函数类型')
    const subscribers = PubSub.list.get(topic)
    if (!subscribers) throw new Error('不存在该topic监听')
    if (func && !subscribers.includes(func)) throw new Error('要移除的事件不存在')
    const left = func ? subscribers.toSpliced(subscribers.indexOf(func), 1) : []
    if (left.length) PubSub.list.set(topic, left)
    else PubSub.list.delete(topic)
  },
}

function tip(cmd: CommonMsg, exdata?: unknown) {
  PubSub.publish(QuorSyncSubscribeModule.QUOR_SYNC_GLOGAL_MESSAGE, exdata === undefined ? { cmd } : { cmd, exdata })
}

function loggedTip(cmd: CommonMsg, exdata?: unknown) {
  commonLog(`[CommonMsg.${cmd}]`)
  tip(cmd, exdata)
}

/** Publishes the global tips. */
export const CommonMsgTips = {
  showSpaceFullTips: () => tip(CommonMsg.CLOUD_SPACE_FULL),
  showFailNetWorkTips: () => tip(CommonMsg.SYNC_FAIL_FROM_NETWORK),
  showCheckLocalDataTips: () => tip(CommonMsg.CHECK_LOCAL_DATA_COMMON),
  showTokenExpireTips: () => tip(CommonMsg.TOKEN_EXPIRE, 'client'),
  showOpenSwitchTips: () => tip(CommonMsg.CHECK_LOCAL_DATA_SINGLE),
  showCheckSyncDataTips: () => tip(CommonMsg.CHECK_SYNCED_DATA_COMMON),
  showClearDataTips: () => tip(CommonMsg.CLEAR_SYNCED_LOCAL_DATA_COMMON),
  closeGlobalTips: () => tip(CommonMsg.CLOSE_TIPS_COMMON),
  triggerCoverInstallLoginIn: () => tip(CommonMsg.COVER_INSTALL_LOGIN_IN),
  closeSyncTips: () => loggedTip(CommonMsg.SYNC_NOTIFI_CLOSE),
  quitAppTips: (task: unknown) => loggedTip(CommonMsg.QUIT_TIPS, task),
  showLogoutDialog: () => loggedTip(CommonMsg.LOGOUT_DIALOG),
  loginSuccessHandle: () => loggedTip(CommonMsg.LOGIN_SUCCESS_HANDLE),
}
