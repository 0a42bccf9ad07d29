/** What the support view shows of the last link. It holds no acknowledgement token. */
import { translate } from '../../i18n/translate'
import type { CheckedLink, LinkVerdict } from './link-outcome'
import { type DeepLinkRequest, maskAcknowledgementUrl, maxLinkLength } from './parse-link'

const sourceNames = new Map([
  ['talvena-v2-local', 'Talvena local'],
  ['talvena-v2', 'Talvena'],
])

const deepLinkSourceLabel = (source: string | undefined): string =>
  source ? (sourceNames.get(source) ?? source.replaceAll('-', ' ')) : 'Source absente'

const targetLabel = ({ addonId, slug, packageName, installationId }: Partial<DeepLinkRequest>): string =>
  [addonId, slug, packageName, installationId].filter(Boolean).join(' / ') || translate('Catalogue')

type Handled = Partial<Pick<CheckedLink, 'request' | 'addon'>> & { rawUrl: string; ackLabel?: string }

export const buildDeepLinkDiagnostic = (
  { severity, statusLabel, message }: LinkVerdict,
  { rawUrl, request, addon, ackLabel = 'Ack absent' }: Handled,
) => ({
  severity,
  statusLabel,
  message,
  ackLabel,
  ackUrl: request?.ackUrl && maskAcknowledgementUrl(request.ackUrl),
  action: request?.action ?? 'invalide',
  addonLabel: addon?.name ?? 'Non associe',
  catalogUrl: request?.catalogUrl && maskAcknowledgementUrl(request.catalogUrl),
  rawUrl: maskAcknowledgementUrl(rawUrl.slice(0, maxLinkLength)),
  receivedAt: new Date().toISOString(),
  requestId: request?.requestId,
  sourceLabel: deepLinkSourceLabel(request?.source),
  targetLabel: targetLabel(request ?? {}),
})

export type LinkDiagnostic = ReturnType<typeof buildDeepLinkDiagnostic>
