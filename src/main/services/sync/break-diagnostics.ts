/** Writes to the log what the system knows about the sync service, when the connection to it has broken. */
import { PORTS } from '@/base/common/ports'
import { commonLog } from '@/base/common/log'
import { runCommand } from '@/platform/main/commands'
import { isMac } from '@/platform/main/facts'

const MAC_LINE = `launchctl list | grep com.quor.brolane.SyncService && ps -ef | grep QuorSyncServic | grep -v grep && lsof -i:${PORTS.syncService}`
const WINDOWS_LINE = `sc qc QuorSyncService && tasklist | findstr QuorSyncService && netstat -ano | findstr ${PORTS.syncService}`

export async function recordWsBreakLog(): Promise<void> {
  try {
    const output = isMac() ? await runCommand('sh', ['-c', MAC_LINE]) : await runCommand('cmd', ['/c', WINDOWS_LINE])
    commonLog(`recordWsBreakLog cmd:${JSON.stringify(output)}`)
  } catch (error) {
    commonLog(`recordWsBreakLog error:${error}`)
  }
}
