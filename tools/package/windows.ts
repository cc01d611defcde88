// Makes the Windows installer, with the small programs that it brings: the launcher, the elevation program and the message box.
import { copyFile, mkdir, rename, writeFile } from 'node:fs/promises'
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { addVendorFiles, assemble } from './assemble.ts'
import { writeFeedDocument } from './feed-document.ts'
import { needTool, run } from './outside.ts'
import { PRODUCT, WINDOWS, type PackJob } from './product.ts'

const UNINSTALLER = 'Uninstall.exe'

export async function packWindows({ work, output, isQuick }: PackJob): Promise<string> {
  needTool('makensis', 'nsis')
  const files = join(work, 'files')
  await assemble(files, WINDOWS)
  for (const folder of ['drivers', 'resources']) await mkdir(join(files, folder))
  await addVendorFiles('drivers', join(files, 'drivers'))
  await addVendorFiles('windows', files)
  await compile('launcher', join(files, `${PRODUCT.name}.exe`))
  for (const name of ['elevate', 'message']) await compile(name, join(files, 'resources', `${name}.exe`))

  await addElevationScript(files)

  const names = [...readdirSync(files), UNINSTALLER]
  // The next release's installer reads there what it has to remove.
  await writeFile(join(files, 'resources', 'entries.txt'), `\ufeff${names.join('\r\n')}`, 'utf16le')
  const entries = join(work, 'entries.nsh')
  await writeFile(entries, entriesOf(names))
  const installer = join(output, 'windows', `${PRODUCT.name}-Setup-${PRODUCT.version}.exe`)
  await mkdir(join(output, 'windows'), { recursive: true })

  await compile('installer', installer, { FILES: files, ENTRIES: entries, UNINSTALLER, ...(isQuick && { QUICK: '1' }) })
  return writeFeedDocument(installer)
}

/** The script that the program's service manager runs, where it looks for it. */
async function addElevationScript(files: string) {
  const folder = join(files, 'resources', 'app.unpacked', 'service-installer', 'bin', 'elevate')
  await mkdir(folder, { recursive: true })
  await copyFile(join(import.meta.dirname, 'windows', 'elevate.cmd'), join(folder, 'elevate.cmd'))
  await compile('commands', join(folder, 'commands.exe'))
}

/** What the installer replaces and the uninstaller removes: each by name, since the folder may hold other files too. */
function entriesOf(names: string[]): string {
  return names.map((name) => `!insertmacro \${EACH} "${name}"\n`).join('')
}

async function compile(script: string, output: string, more: Record<string, string> = {}) {
  const { name, folderName, version, appId, publisher } = PRODUCT
  const values = {
    NAME: name,
    FOLDER_NAME: folderName,
    VERSION: version,
    APP_ID: appId,
    PUBLISHER: publisher,
    ICON: resolve('dist/logo.ico'),
    OUTPUT: resolve(output),
    ...more,
  }
  const defines = Object.entries(values).map(([key, value]) => `-D${key}=${value}`)
  await run('makensis', [
    '-V2',
    '-INPUTCHARSET',
    'UTF8',
    ...defines,
    join(import.meta.dirname, 'windows', `${script}.nsi`),
  ])
  await sign(output)
}

/** Only when a certificate is configured. The password comes in a file, since others can read a command line. */
async function sign(program: string) {
  const { TOLVANE_CERTIFICATE, TOLVANE_CERTIFICATE_PASSWORD_FILE: password, TOLVANE_TIMESTAMP_URL: clock } = process.env
  if (!TOLVANE_CERTIFICATE) return
  needTool('osslsigncode', 'osslsigncode')
  const key = ['-pkcs12', TOLVANE_CERTIFICATE, ...(password ? ['-readpass', password] : [])]
  const signature = ['-h', 'sha256', '-n', PRODUCT.name, ...(clock ? ['-ts', clock] : [])]
  await run('osslsigncode', ['sign', ...key, ...signature, '-in', program, '-out', `${program}.signed`])
  await rename(`${program}.signed`, program)
}
