/** Reads the sound settings that each device has for itself. A value of another type counts as absent. */
import { getDeviceSetting } from '@/connection/device/device-settings'
import { oneOf } from '@/data/common/stored-switches'

/** Where the mirrored sound plays. */
export enum AudioOutput {
  COMPUTER = '0',
  PHONE = '1',
  BOTH = '2',
}

export function storedAudio(deviceId: string | undefined) {
  const output = getDeviceSetting(deviceId, 'no_audioStorage')
  const digit = typeof output === 'string' ? output.at(-1) : undefined
  return {
    no_audio: oneOf(Object.values(AudioOutput), digit) ?? AudioOutput.COMPUTER,
    audioSplitter: getDeviceSetting(deviceId, 'audioSplitterStorage') === true,
  }
}
