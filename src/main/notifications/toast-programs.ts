/** The maker's small programs that show a toast. A click on one starts this program again, with a switch that says which. */
import { PathUtil } from '@/base/main/paths'
import { startProgram } from '@/platform/main/commands'
import { isMac } from '@/platform/main/facts'

export interface Toast {
  title: string
  msg: string
}

export interface ClickableToast extends Toast {
  iconPath: string
  /** A phone's notification. */
  pendingIntentId?: string
  /** A questionnaire's address. */
  questNotifyUrl?: string
}

const APP_ID = 'com.quor.brolane'
/** How the toast program starts this one after a click. */
const PHONE_CLICK = '4'
const QUESTIONNAIRE_CLICK = '6'

function toastProgram(name: string): string {
  const path = `${PathUtil.getSirvanePath()}/${name}`
  __log.info(`toast path is: ${path}`)
  return path
}

const plainArguments = ({ title, msg }: Toast) => ['-t', title, '-m', msg, '-appID', APP_ID]

export class CommonToastManager {
  private static instance?: CommonToastManager
  private readonly program = toastProgram('Sirvane.exe')

  static getInstance() {
    return (this.instance ??= new this())
  }

  toast(toast: ClickableToast) {
    const args = toastArguments(toast)
    __log.info(`CommonToastManager toast param: ${args.join(' ')}`)
    startProgram(this.program, args, { stdio: 'ignore' }).on('error', (error) =>
      __log.info(`CommonToastManager toast error: ${error}`),
    )
  }
}

function toastArguments(toast: ClickableToast): string[] {
  const { iconPath, pendingIntentId, questNotifyUrl } = toast
  const shown = [...plainArguments(toast), '-p', iconPath]
  if (questNotifyUrl) return [...shown, '-md', QUESTIONNAIRE_CLICK, questNotifyUrl, '-id', 'questNotifyUrl']
  // The blank keeps the program from taking an id with a leading "-" for a switch.
  if (pendingIntentId) return [...shown, '-md', PHONE_CLICK, ` ${pendingIntentId}`, '-id', pendingIntentId]
  return []
}

export class ToastManager {
  private static instance?: ToastManager
  private readonly program = toastProgram(isMac() ? 'Morvane' : 'Sirvane.exe')

  static getInstance() {
    return (this.instance ??= new this())
  }

  toast(toast: Toast) {
    const { title, msg } = toast
    const forMac = ['-title', title, '-informativeText', msg, '-source', '0']
    const args = isMac()
      ? [...forMac, '-appID', 'com.quor.ConnectStatus', '-id', 'ConnectStatus_63646331_1_0']
      : plainArguments(toast)
    startProgram(this.program, args, { stdio: 'ignore' }).on('error', (error) => __log.info(`toast err: ${error}`))
  }
}
