/** The program's own channel handlers. Features and services add theirs. */
import { shareSwitchHost } from '@/data/main/api-config'
import { answerLogRequests } from '../logs/log-channels'
import { answerNotificationRequests } from '../notifications/notifications'
import { answerForFiles } from './files'
import { answerLoginPage } from './login'
import { answerForMainWindow } from './main-window'
import { answerForUploads } from './phone-upload'

/** Called before the first page loads. */
export function answerPages() {
  shareSwitchHost()
  answerForMainWindow()
  answerForFiles()
  answerForUploads()
  answerLoginPage()
  answerLogRequests()
  answerNotificationRequests()
}
