/** The mouse and keyboard relay: it starts and ends coordinations, asks before it does, and keeps the layout. */
import type { Commands } from '../control-route.ts'
import type { StandInHelper } from '../helper-program.ts'

const MIRROR_CONFLICT = 'dailog_quor_screen_biz_conflict'

/** The prompts that `ask` can make the next start end in. */
const PROMPTS: Record<string, string> = {
  'switch-off': 'dailog_mobiled_device_keymousecooperation_switch_off',
  'other-computer': 'dailog_mobile_device_need_close_other_keymousecooperation',
  'third-device': 'dailog_phone_pad_pc_sync_keymousecooperation',
  firewall: 'dailog_firewall_guide',
  network: 'network_channel_2.4G',
}

interface Message {
  mobileDeviceId: string
  keyMouseCooperation?: { action: string }
  clipboard?: { action: string }
  userSelect?: string
}

interface PcState {
  pc_current_biz_info: { quorScreen: { isRunning: boolean } }
}

export function playRelay(helper: StandInHelper): Commands {
  const inService = new Set<string>()
  let layout: { deviceId: string; x: number }[] = []
  let isClipboardShared = true
  /** The next start fails with this prompt; the empty string fails without one. */
  let nextPrompt: string | undefined
  /** The device whose start goes on when a third one has joined. */
  let waitingForThird: string | undefined

  function answer(mobileDeviceId: string, showWindow = '') {
    const keyMouseCooperationInService = inService.has(mobileDeviceId)
    const mobileDeviceInfo = { mobileDeviceId }
    helper.send('bizActionResult', { mobileDeviceId, keyMouseCooperationInService, showWindow, mobileDeviceInfo })
  }

  function begin(mobileDeviceId: string) {
    for (const id of new Set([waitingForThird ?? mobileDeviceId, mobileDeviceId])) {
      inService.add(id)
      answer(id)
    }
    waitingForThird = undefined
  }

  async function start(mobileDeviceId: string) {
    const state = await helper.call('getPcState', JSON.stringify({ mobileDeviceId })).catch(() => undefined)
    if ((state as PcState | undefined)?.pc_current_biz_info.quorScreen.isRunning) {
      return answer(mobileDeviceId, MIRROR_CONFLICT)
    }
    if (nextPrompt === undefined) begin(mobileDeviceId)
    else answer(mobileDeviceId, nextPrompt)
    nextPrompt = undefined
  }

  helper.events.bizAction = ({ mobileDeviceId, keyMouseCooperation, clipboard }: Message) => {
    if (keyMouseCooperation?.action === 'open') return start(mobileDeviceId)
    if (clipboard) isClipboardShared = clipboard.action === 'open'
    else inService.delete(mobileDeviceId)
    answer(mobileDeviceId)
  }
  helper.events.on_dailog_show_and_select = ({ mobileDeviceId, userSelect }: Message) => {
    waitingForThird = userSelect === 'connect_third_device' ? mobileDeviceId : undefined
    if (userSelect === 'startupKeymouseCooperation' || userSelect === 'only_current_device') begin(mobileDeviceId)
  }
  helper.events.on_position_info_changed = (sent: typeof layout) => (layout = sent)
  helper.events.on_mobile_device_disconnected = ({ mobileDeviceId }: Message) => inService.delete(mobileDeviceId)

  return {
    ask(name = '') {
      if (!PROMPTS[name]) throw new Error(`Prompts: ${Object.keys(PROMPTS).join(', ')}`)
      nextPrompt = PROMPTS[name]
    },
    refuse: () => void (nextPrompt = ''),
    /** The devices' users end the coordination on their side. */
    end() {
      for (const mobileDeviceId of inService) {
        helper.send('on_state_changed', { mobileDeviceId, keyMouseCooperation: { inService: false } })
      }
      inService.clear()
    },
    /** The layout is turned round on a device. */
    reverse() {
      layout = layout.map((entry) => ({ ...entry, x: layout.length - 1 - entry.x }))
      helper.send('on_position_info_changed', layout)
    },
    coordination: () => ({ inService: [...inService], isClipboardShared, layout }),
  }
}
