// Makes the macOS application for one processor, in a zip archive.
import { zip, type AsyncZippable } from 'fflate'
import { cp, lstat, mkdir, readdir, readFile, readlink, writeFile } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { drawMacIcon } from '../icons.ts'
import { addVendorFiles, assemble, writeLauncher } from './assemble.ts'
import { writeFeedDocument } from './feed-document.ts'
import { run } from './outside.ts'
import { PRODUCT, type PackJob, type Target } from './product.ts'
import { propertyList } from './property-list.ts'

const ICON = 'logo_mac.icns'
const ENTITLEMENTS = join(import.meta.dirname, 'mac', 'entitlements.plist')
const REMOTE_CONTROL = 'roreVidovuv'
const TOAST = 'Morvane'

const INFO = {
  CFBundleIdentifier: PRODUCT.appId,
  CFBundleName: PRODUCT.name,
  CFBundleDisplayName: PRODUCT.name,
  CFBundleExecutable: 'tolvane',
  CFBundleIconFile: ICON,
  CFBundlePackageType: 'APPL',
  CFBundleShortVersionString: PRODUCT.version,
  CFBundleVersion: PRODUCT.version,
  CFBundleURLTypes: [{ CFBundleURLName: PRODUCT.appId, CFBundleURLSchemes: ['myapp'] }],
  LSHasLocalizedDisplayName: true,
  NSMicrophoneUsageDescription: '需要访问您的麦克风来完成录音',
  NSRemindersUsageDescription: 'App将访问您的提醒事项',
}

export async function packMac({ work, output, isQuick }: PackJob, target: Target): Promise<string> {
  const application = join(work, `${PRODUCT.name}.app`)
  await makeApplication(join(application, 'Contents'), target)
  await sign(application)
  const folder = join(output, 'mac', target.cpu === 'arm64' ? 'arm64' : '')
  const archive = join(folder, `${PRODUCT.name}-${PRODUCT.version}-${target.cpu}-mac.zip`)
  await mkdir(folder, { recursive: true })
  await writeFile(archive, await zipped(application, isQuick))
  return writeFeedDocument(archive)
}

async function makeApplication(contents: string, target: Target) {
  // A signature takes everything in MacOS for a program, so scripts and pages lie in Resources.
  const [programs, resources] = [join(contents, 'MacOS'), join(contents, 'Resources')]
  await assemble(resources, target)
  await mkdir(programs)
  await writeLauncher(join(programs, INFO.CFBundleExecutable), '../Resources')
  await writeFile(join(contents, 'Info.plist'), propertyList(INFO))
  await writeFile(join(resources, ICON), await drawMacIcon())
  await cp('dist/snoretoast.png', join(resources, 'static', 'snoretoast.png'))
  await cp(join(import.meta.dirname, 'mac', 'zh_CN.lproj'), join(resources, 'zh_CN.lproj'), { recursive: true })
  await addVendorFiles('mac', resources, [REMOTE_CONTROL, TOAST])
  await addVendorFiles(join('mac', REMOTE_CONTROL, target.cpu), join(resources, REMOTE_CONTROL))
  await addVendorFiles(join('mac', TOAST), join(programs, TOAST))
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  return entries.filter((entry) => !entry.isDirectory()).map(({ parentPath, name }) => join(parentPath, name))
}

/** Only when an identity is configured, and so only on a Mac. The programs inside come first. */
async function sign(application: string) {
  const identity = process.env.TOLVANE_MAC_IDENTITY
  if (!identity) return
  const how = ['--force', '--timestamp', '--options', 'runtime', '--entitlements', ENTITLEMENTS, '--sign', identity]
  for (const file of await filesIn(application)) {
    if ((await run('file', ['--brief', file])).startsWith('Mach-O')) await run('codesign', [...how, file])
  }
  await run('codesign', [...how, '--deep', application])
}

/** Keeps the files' rights and the links, without which the application wouldn't start. */
async function zipped(folder: string, isQuick: boolean): Promise<Uint8Array> {
  const UNIX = 3
  const entries: AsyncZippable = {}
  for (const file of await filesIn(folder)) {
    const facts = await lstat(file)
    const bytes = facts.isSymbolicLink() ? Buffer.from(await readlink(file)) : await readFile(file)
    entries[relative(dirname(folder), file).replaceAll(sep, '/')] = [bytes, { os: UNIX, attrs: facts.mode << 16 }]
  }
  return new Promise((resolve, reject) =>
    zip(entries, { level: isQuick ? 0 : 6 }, (error, bytes) => (error ? reject(error) : resolve(bytes))),
  )
}
