/**
 * `appStartDailogConfig`: what the device card asks before a coordination or a mirroring starts, and what each button
 * answers the relay program. These texts are Chinese in every language.
 */
import { settings } from '@/base/common/settings'
import { ACTION_RESULT_DAILOG_TYPE as KIND } from '@/protocol/common/helper-programs'
import { DeviceType } from '@/protocol/common/vocabulary'

export type PromptKind = Exclude<KIND, KIND.UNKNOWN>

export enum PromptAnswer {
  ACKNOWLEDGED = 'iknow',
  START = 'startupKeymouseCooperation',
  CANCEL = 'cancel',
  CONNECT_THIRD = 'connect_third_device',
  ONLY_CURRENT = 'only_current_device',
}

/** Under these the "don't remind me again" switches are stored. */
interface PromptSwitches {
  keyMouseCooperationConflict: boolean
  quorScreenConflict: boolean
  networkChannelTip: boolean
}

/** A button without a text isn't shown; one without an answer sends none. */
export interface Prompt {
  title: string
  desc: string
  /** A second paragraph. */
  subDesc?: string
  confirmtext: string
  subBtntext?: string
  canceltext?: string
  confirmMsg?: PromptAnswer
  subBtnMsg?: PromptAnswer
  cancelMsg?: PromptAnswer
  switchKey?: keyof PromptSwitches
  tipLink?: { linkUrl: string; tipText: string }
}

const NOTICE = { title: '提示', confirmtext: '知道了', confirmMsg: PromptAnswer.ACKNOWLEDGED }
const QUESTION = { title: '提示', canceltext: '取消', cancelMsg: PromptAnswer.CANCEL }
const PHONE = '手机'
const PAD = '平板'

/** Each row gets the words for the prompt's device and for the other type. */
const appStartDailogConfig: Record<PromptKind, (device: string, other: string) => Prompt> = {
  [KIND.DAILOG_MOBILED_DEVICE_KEYMOUSECOOPERATION_SWITCH_OFF]: (device) => ({
    ...NOTICE,
    desc:
      device === PAD
        ? '键鼠协同开启失败，请确保您在该平板中的 “设置” > “连接” > “键鼠协同” 中已开启 “键鼠协同” 开关。'
        : '键鼠协同开启失败，请确保您在该手机中的“设置”>“连接”>“键鼠协同”中已开启“键鼠协同”开关。',
  }),
  [KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT]: (device) => ({
    ...QUESTION,
    desc: `当前${device}投屏已开启，需关闭${device}投屏才能开启${device}与电脑的键鼠协同，是否开启键鼠协同？`,
    confirmtext: '开启键鼠协同',
    confirmMsg: PromptAnswer.START,
    switchKey: 'quorScreenConflict',
  }),
  [KIND.DAILOG_MOBILE_DEVICE_NEED_CLOSE_OTHER_KEYMOUSECOOPERATION]: (device) => ({
    ...QUESTION,
    desc: `开启电脑与该${device}的键鼠协同，会关闭该${device}与其他设备的键鼠协同，是否开启？`,
    confirmtext: '开启',
    confirmMsg: PromptAnswer.START,
  }),
  [KIND.DAILOG_PHONE_PAD_PC_SYNC_KEYMOUSECOOPERATION]: (device, other) => ({
    ...QUESTION,
    desc: `该${device}已与${other}建立键鼠协同，是否同步连接该${other}进行三端键鼠协同？`,
    confirmtext: `连接${other}`,
    confirmMsg: PromptAnswer.CONNECT_THIRD,
    subBtntext: `仅与${device}协同`,
    subBtnMsg: PromptAnswer.ONLY_CURRENT,
  }),
  // The card raises this one itself.
  [KIND.DIALOG_KEY_MOUSE_COOPERATION_CONFLICT]: (device) => ({
    title: '开启手机投屏',
    desc: `当前${device}与电脑已建立键鼠协同，需断开键鼠协同后才能开启${device}投屏，是否开启投屏？`,
    confirmtext: '开启投屏',
    canceltext: '取消',
    switchKey: 'keyMouseCooperationConflict',
  }),
  [KIND['DIALOG_NETWORK_CHANNEL_2.4G']]: (device) => ({
    ...NOTICE,
    desc: `当前${device}的网络质量差，若想键鼠协同更流畅，建议${device}切换质量较高的网络重新连接，或使用USB连接电脑。`,
    switchKey: 'networkChannelTip',
  }),
  [KIND.DIALOG_FIREWALL_GUIDE]: () => ({
    ...NOTICE,
    title: '无法使用键鼠协同',
    desc: '该功能可能被防火墙阻止，建议允许该功能通过防火墙后重试。',
    tipLink: { linkUrl: settings.firewallHelpUrl, tipText: '如何允许功能通过防火墙>' },
  }),
}

export const isPromptKind = (name: string | undefined): name is PromptKind =>
  Object.hasOwn(appStartDailogConfig, name ?? '')

export function createPrompt(kind: PromptKind, deviceType?: string): Prompt {
  return deviceType === DeviceType.PAD ? appStartDailogConfig[kind](PAD, PHONE) : appStartDailogConfig[kind](PHONE, PAD)
}

declare module '@/base/common/storage' {
  interface StoredValues extends PromptSwitches {}
}
