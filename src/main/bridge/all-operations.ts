/** The bridge methods of the program itself. Features and services add their own. */
import { runCommonDataBaseMethod } from '@/data/main/common-database-operations'
import { pictureOperations } from '../exports/compress-pictures'
import { exportOperations } from '../exports/export-file'
import { computerOperations } from './computer-operations'
import { addBridges } from '@/base/main/bridge'
import { loginItemOperations, macLoginItemOperations } from './login-item-operations'
import { macWindowOperations } from './mac-window-operations'
import { notificationOperations } from './notification-operations'
import { reachabilityOperations } from './reachability-operations'
import { windowOperations } from './window-operations'

export function offerOperations() {
  addBridges('common', {
    ...windowOperations,
    ...computerOperations,
    ...exportOperations,
    ...loginItemOperations,
    ...pictureOperations,
    ...reachabilityOperations,
    runDataBaseMethod: runCommonDataBaseMethod,
  })
  addBridges('mac', { ...macWindowOperations, ...macLoginItemOperations })
  addBridges('notification', notificationOperations)
}
