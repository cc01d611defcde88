/** What the mirroring program and the remote-control program do beyond any helper. Neither shows a picture. */
import { randomUUID } from 'node:crypto'
import type { Commands } from '../control-route.ts'
import type { StandInHelper } from '../helper-program.ts'

export function playMirroring(helper: StandInHelper, args: string[]): Commands {
  return {
    arguments: () => args,
    /** The user closes the mirror window. */
    'close-window': () => helper.write('close:', { msgId: randomUUID() }),
  }
}

export function playRemoteControl(helper: StandInHelper): Commands {
  let isControlled = false
  helper.answers['is-phone-connected'] = () => isControlled
  return {
    /** A phone takes control of the computer. */
    hold: () => void (isControlled = true),
    release: () => void (isControlled = false),
    'ask-login': () => helper.send('evokeLogin', {}),
  }
}
