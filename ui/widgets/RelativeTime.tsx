import { formatMoment } from '../i18n/format'
import { translate } from '../i18n/translate'
import { useNow } from '../lib/clock'

export const RelativeTime = ({ time, label }: { time: number; label?: string }) => {
  const moment = formatMoment(time, useNow())
  if (!moment) return null
  return (
    <>
      {label && translate`${label} : `}
      <time dateTime={new Date(time).toISOString()} title={moment.absolute}>
        {moment.relative} · {moment.absolute}
      </time>
    </>
  )
}
