import { spawn } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { constants } from 'node:os'
import { dirname, join } from 'node:path'
import { readOptions } from './options.mjs'
import { pageHandlerEnvironment } from './pages.mjs'
import { startService } from './service.mjs'

const { options, command } = readOptions(process.argv.slice(2))
if (!command.length) {
  console.error('Usage: service/with [--addons N] [--account FILE] [--pages] COMMAND...')
  process.exit(2)
}

// libcurl and WebKit both read their certificate authorities from this file, so the command gets another one mounted
// over it.
const systemBundle = '/etc/ssl/certs/ca-certificates.crt'

const service = await startService(options)
const bundle = join(dirname(service.caFile), 'bundle.pem')
// Only a browser reaches real hosts. Parsing their authorities would cost every test process more than its requests.
const realAuthorities = options.pages ? readFileSync(systemBundle, 'utf8') : ''
writeFileSync(bundle, realAuthorities + readFileSync(service.caFile, 'utf8'))

const environment = {
  ...process.env,
  https_proxy: service.proxy,
  GIO_USE_PROXY_RESOLVER: 'libproxy',
  PX_MODULE_PATH: '/nonexistent', // else a GNOME desktop's own proxy settings win
  TALVENA_SERVICE_PROXY: service.proxy,
  TALVENA_SERVICE_CA: service.caFile,
  TALVENA_SERVICE_CONTROL: service.control,
}
for (const name of ['HTTPS_PROXY', 'http_proxy', 'all_proxy', 'ALL_PROXY', 'no_proxy', 'NO_PROXY'])
  delete environment[name]

if (options.pages) Object.assign(environment, pageHandlerEnvironment(dirname(service.caFile)))

// In its own PID namespace, the command sees neither a real simulator nor the stand-in of another test. Not so with
// --pages: the browser that it starts must outlive it.
const pidNamespace = options.pages ? [] : ['--unshare-pid', '--proc', '/proc']

const child = spawn(
  'bwrap',
  ['--die-with-parent', '--dev-bind', '/', '/', '--ro-bind', bundle, systemBundle, ...pidNamespace, ...command],
  { stdio: 'inherit', env: environment },
)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))

function finish(status) {
  service.close()
  process.exit(status)
}
child.on('error', (error) => {
  console.error(`Unable to start bwrap (Debian package bubblewrap): ${error.message}`)
  finish(127)
})
child.on('exit', (status, signal) => finish(signal ? 128 + constants.signals[signal] : status))
