/**
 * The settings that the settings pages keep in `Storage`, with the form of each value and what its absence means:
 * `Storage.getItem('closeMode') ?? '0'`. Storing a value of another form doesn't compile.
 */

/** One value for each phone or tablet. */
type PerDevice<T> = { deviceId: string; value: T }[]

export interface FilterChoice {
  label: string
  value: string
  name: string
}

export interface FilterValue {
  label: string
  value: number
  title: 'hue' | 'saturation' | 'contrast' | 'brightness'
}

interface ChosenOption {
  label: string
  value: string
}

interface StoredSettings {
  /** Closing the main window: "0" hides it in the tray or the Dock, "1" quits. Absent: "0". */
  closeMode: string
  /** "0" high speed, "1" compatibility. Absent: "0". */
  encodingMode: '0' | '1'
  /** 1 on, 0 off. Absent: 1. */
  openHardwareAcceleration: number
  /** Absent: on. */
  mirrorPrivacyProtect: boolean
  /** Absent: on. */
  isAutoNetworkCheck: boolean
  /** Absent: on. */
  showInternetInfo: boolean
  /** Absent: off. */
  networkCompatibility: boolean
  /** Usage reports, a number or the text of `config.ini`: compare by value. Absent: off. */
  reportGameSwitch: 0 | 1 | string
  /** The last choice about starting with the system. Absent: off. */
  autoChangeReport: boolean
  /** "top_mirror_window:" and 0 or 1: the mirror window stays on top. Absent: off. */
  top_mirror_window: string
  /** "no_audio:" and what the mirroring program reported last, for any device. */
  no_audio: string
  /** "pixels:" and the picture quality's digit. Absent: "pixels:2". */
  screen: string

  /** The general picture filter is on. Absent: on. */
  commonFiltersStorage: PerDevice<boolean>
  /** The own picture filter is on. Absent: off. */
  customFiltersStorage: PerDevice<boolean>
  /** Absent: `activeCommonFilter`, else "classics-movie" with the value "4". */
  activeCommonFilterStorage: PerDevice<FilterChoice>
  /** Absent: `customFilterList`, else four times 0. */
  customFilterListStorage: PerDevice<FilterValue[]>
  /** The same settings as earlier versions stored them, for all devices alike. */
  commonFilters: boolean
  customFilters: boolean
  activeCommonFilter: FilterChoice
  customFilterList: FilterValue[]
  /** "no_audio:" and where the sound goes: 0 computer, 1 phone, 2 both. Absent: 0. */
  no_audioStorage: PerDevice<string>
  /** Each app's sound is routed separately. Absent: off. */
  audioSplitterStorage: PerDevice<boolean>
  /** Stored when that was turned off, so that another tip shows first. */
  audioSplitter: 0

  /** Absent: "halvorn/recordings" in the user's documents. */
  screenRecordDir: string
  /** Absent: `screenRecordDir`. */
  highLightPlaybackDir: string
  /** Highlight videos are saved. Absent: on. */
  saveVideoSwitch: boolean
  /** "1" to "4": 5, 10, 15 or 20 seconds. Absent: "3". */
  highLightPlaybackTime: ChosenOption
  /** "1" to "4": 2, 3, 4 or 5 marks. Absent: "4". */
  highLightPlaybackLimit: ChosenOption

  /** The code of the last feedback. */
  preFeedbackCode: string
  /** What the computer offers the phone. Absent: on. */
  notify: boolean
  brower: boolean
  picture: boolean
  note_relay: boolean
  pc_clipboard_switch: 0 | 1
}

declare module '@/base/common/storage' {
  interface StoredValues extends StoredSettings {}
}
