/** Windows: has the two local services repaired when one of them doesn't run. */
import '@/base/common/service-bridge'
import { hybridBridge } from '@/base/bridge'
import { UPGRADE_STATUS_ENUM } from '@/base/common/app-vocabulary'
import { commonLog } from '@/base/common/log'
import { ConnectServiceUtil, SyncServiceUtil } from '@/helper-programs/system-services'
import { useCommonStore } from '@/state/common-store'

export async function checkService() {
  // Read once, at the start; an update that begins during the checks below doesn't stop the
  // repair.
  const { upgradeStatus } = useCommonStore()
  // An update stops them on purpose.
  if (upgradeStatus === UPGRADE_STATUS_ENUM.PROCESS) return commonLog(`升级过程中：不检测服务状态${upgradeStatus}`)
  const isConnectServiceNormal = await ConnectServiceUtil.checkConnectService()
  // Asked even when the first service is down, so that the log tells the state of both.
  const isSyncServiceNormal = await SyncServiceUtil.checkSyncService()
  if (!isConnectServiceNormal || !isSyncServiceNormal) {
    // One request covers both services. Its callback just logs, and `checkService` ends without
    // waiting for it.
    hybridBridge('repairWinService', undefined, () => commonLog('repairWinService server windows'))
  }
  commonLog(`检测连接服务是否正常运行：${isConnectServiceNormal}`)
  commonLog(`检测同步服务是否正常运行：${isSyncServiceNormal}`)
}
