/**
 * Installs a downloaded archive on macOS: the new application is unpacked and checked while the program runs, and a
 * small script puts it in the old one's place once the program has ended.
 */
import { once } from 'node:events'
import { access, constants, writeFile } from 'node:fs/promises'
import os from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { appPaths } from '../app-paths'
import { runCommand, startProgram } from '../commands'
import { list, remove, rename } from '../files/disk'
import { FailureKind, UpdateFailure } from './failure'

/** The old application is only moved aside, so that a failure leaves a program that starts. */
const SWAP = `pid=$1 new=$2 app=$3 reopen=$4 user=$5
while kill -0 "$pid" 2>/dev/null; do sleep 1; done
rm -rf "$app.new" "$app.old"
if mv "$new" "$app.new" && mv "$app" "$app.old"; then
  if mv "$app.new" "$app"; then rm -rf "$app.old"; else mv "$app.old" "$app"; fi
fi
if [ -e "$reopen" ]; then
  rm "$reopen"
  if [ "$(id -un)" = "$user" ]; then open "$app"; else sudo -u "$user" open "$app"; fi
fi`

/** Runs its arguments as a command in the background, with an administrator's rights. */
const AS_ADMINISTRATOR = `on run words_
set line_ to ""
repeat with word_ in words_
set line_ to line_ & quoted form of (word_ as text) & " "
end repeat
do shell script line_ & ">/dev/null 2>&1 &" with administrator privileges
end run`

export class MacInstaller {
  private readonly application = resolve(appPaths.exeDir, '../..')
  private readonly folder: string
  private isSwapWaiting = false

  /** `folder` is emptied and used for the unpacked application. */
  constructor(
    folder: string,
    private readonly pid = process.pid,
  ) {
    this.folder = folder
  }

  private get ready() {
    return join(this.folder, 'ready', basename(this.application))
  }

  private get reopenMark() {
    return join(this.folder, 'reopen')
  }

  /** From here on, the program's end installs the archive. */
  async prepare(archive: string) {
    if (!this.application.endsWith('.app')) throw new Error('This program is not installed as an application')
    await remove(this.folder, true)
    const unpacked = join(this.folder, 'unpacked')
    await runCommand('ditto', ['-x', '-k', archive, unpacked])
    // The archive doesn't say who may write to its folders.
    await runCommand('chmod', ['-R', 'go-w', unpacked])
    const found = (await list(unpacked)).find(({ name }) => name.endsWith('.app'))
    if (!found) throw new Error('The archive holds no application')
    await this.checkSigner(found.path)
    await rename(found.path, this.ready)
    if (!this.isSwapWaiting) await this.startSwap()
    this.isSwapWaiting = true
  }

  /** The new application is opened once it is in place. */
  reopenAfterwards = () => writeFile(this.reopenMark, '')

  /** An unsigned program has no signer to compare with: the feed's digest alone vouches for its updates. */
  private async checkSigner(application: string) {
    const own = await runCommand('codesign', ['--display', '--requirements', '-', this.application]).catch(() => '')
    const requirement = /^designated => (.+)$/m.exec(own)?.[1]
    if (!requirement) return
    await runCommand('codesign', ['--verify', '--deep', `-R=${requirement}`, application]).catch((cause) => {
      throw new UpdateFailure(FailureKind.SIGNATURE, 'The new application has another signature', { cause })
    })
  }

  private async startSwap() {
    const values = [String(this.pid), this.ready, this.application, this.reopenMark, os.userInfo().username]
    const args = ['-c', SWAP, 'swap', ...values]
    if (await mayReplace(this.application)) {
      const script = startProgram('/bin/sh', args, { detached: true, stdio: 'ignore' })
      script.unref()
      return void (await once(script, 'spawn'))
    }
    const asked = runCommand('osascript', ['-e', AS_ADMINISTRATOR, '/bin/sh', ...args], { isDialog: true })
    await asked.catch((cause) => {
      throw new UpdateFailure(FailureKind.UNAUTHORIZED, "An administrator's rights were refused", { cause })
    })
  }
}

function mayReplace(application: string): Promise<boolean> {
  return Promise.all([application, dirname(application)].map((path) => access(path, constants.W_OK))).then(
    () => true,
    () => false,
  )
}
