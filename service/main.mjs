import { readOptions } from './options.mjs'
import { startService } from './service.mjs'

const service = await startService(readOptions(process.argv.slice(2)).options)
console.log(JSON.stringify({ proxy: service.proxy, caFile: service.caFile, control: service.control }))
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => {
    service.close()
    process.exit(0)
  })
