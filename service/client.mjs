// For the service's own tests: requests through curl, and the control API.

import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { origin } from './settings.mjs'

export function clientOf(service) {
  async function control(method, path, value) {
    const response = await fetch(service.control + path, { method, body: value && JSON.stringify(value) })
    const result = await response.json()
    if (!response.ok) throw new Error(result.error)
    return result
  }

  // Returns curl's exit status, and the response's status, headers and body (one character a byte).
  async function curl(url, ...options) {
    const run = promisify(execFile)(
      'curl',
      ['-sSi', '--suppress-connect-headers', '--proxy', service.proxy, '--cacert', service.caFile, ...options, url],
      { encoding: 'latin1', maxBuffer: 1 << 28 },
    )
    const { code = 0, stdout } = await run.catch((error) => error)
    const end = stdout.indexOf('\r\n\r\n')
    const [first, ...lines] = stdout.slice(0, end).split('\r\n')
    const headers = Object.fromEntries(
      lines.map((line) => [line.slice(0, line.indexOf(':')).toLowerCase(), line.slice(line.indexOf(':') + 2)]),
    )
    return { exit: code, status: Number(first.split(' ')[1]), headers, body: stdout.slice(end + 4) }
  }

  // A request to the account's API; returns the status as `http`, and the members of `data`.
  async function api(method, path, body, token) {
    const options = [body && ['--json', JSON.stringify(body)], token && ['-H', `Authorization: Bearer ${token}`]]
      .filter(Boolean)
      .flat()
    const { status, body: text } = await curl(
      `${origin.web}/api/index.php/v1/talvena-hub/${path}`,
      '-X',
      method,
      ...options,
    )
    const document = JSON.parse(Buffer.from(text, 'latin1'))
    return { http: status, ...(document.data ?? document) }
  }

  return { control, curl, api }
}
