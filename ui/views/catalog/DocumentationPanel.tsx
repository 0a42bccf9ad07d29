import { FileText } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { listDocumentation, openDocumentation, revealDocumentation } from '../../bridge/commands'
import type { DocumentationListing, NativeRegistryEntry } from '../../bridge/records'
import { formatFileSize } from '../../i18n/format'
import { translate } from '../../i18n/translate'
import { Generation } from '../../lib/generation'
import { errorText } from '../../lib/text-rules'
import {
  type DocumentationRole,
  documentationRoles,
  validateDocumentationListing,
} from '../../rules/catalog/documentation'
import { friendlyOperationError } from '../../rules/install/friendly-errors'
import { Button } from '../../widgets/Button'
import { Icon } from '../../widgets/Icon'

type Documentation = {
  listing?: DocumentationListing
  error?: string
  /** The document that is being opened, or "folder". */
  busy?: string
}

/** Listing, opening and revealing share one generation: only the latest request updates the state. */
const useDocumentation = (record: NativeRegistryEntry) => {
  const [state, setState] = useState<Documentation>({})
  const requests = useRef(new Generation()).current

  const run = (busy: string | undefined, failure: string, job: () => Promise<Documentation | void>) => {
    const request = requests.next()
    setState(({ listing }) => ({ listing, busy }))
    const settle = (changes: Documentation) => {
      if (requests.isCurrent(request)) setState(({ listing }) => ({ listing, ...changes }))
    }
    job().then(
      (changes) => settle(changes ?? {}),
      (error: unknown) => settle({ error: errorText(error) || translate(failure) }),
    )
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another installation gets a panel of its own
  useEffect(() => {
    run(undefined, 'Documentation indisponible.', async () => ({
      listing: validateDocumentationListing(await listDocumentation(record)),
    }))
    return () => {
      requests.next()
    }
  }, [])

  return {
    ...state,
    open: (id: string) => run(id, 'Impossible d’ouvrir ce document.', () => openDocumentation(record, id)),
    reveal: () => run('folder', 'Dossier de documentation indisponible.', () => revealDocumentation(record)),
  }
}

const InstalledDocuments = ({ record }: { record: NativeRegistryEntry }) => {
  const { listing, error, busy, open, reveal } = useDocumentation(record)
  if (!listing && !error) return null
  const isBusy = busy !== undefined
  return (
    <section className="documents" aria-labelledby="documents">
      <div className="panel-head">
        <div>
          <p className="eyebrow">{translate('Documentation du créateur')}</p>
          <h3 id="documents">{translate('Documents et fichiers utiles')}</h3>
        </div>
        {listing && (
          <Button className="text-button flush" disabled={isBusy} onClick={reveal}>
            {translate('Voir le dossier')}
          </Button>
        )}
      </div>
      <p className="note">{translate('Conservés par le Hub, en dehors des dossiers Community.')}</p>
      <ul>
        {listing?.files.map(({ id, title, role, sizeBytes }) => (
          <li key={id} className="row">
            <Icon of={FileText} />
            <div>
              <strong>{title}</strong>
              <p className="note">
                {translate(documentationRoles[role as DocumentationRole])} · {formatFileSize(sizeBytes)}
              </p>
            </div>
            <Button className="text-button" disabled={isBusy} onClick={() => open(id)}>
              {translate(busy === id ? 'Ouverture…' : 'Ouvrir')}
            </Button>
          </li>
        ))}
      </ul>
      {error && (
        <p className="state error" role="alert">
          {friendlyOperationError(error) ?? error}
        </p>
      )}
    </section>
  )
}

/** Another version of an installation has other documents: the panel begins anew. */
export const DocumentationPanel = ({ record }: { record: NativeRegistryEntry }) => {
  const { installationId, targetToken, version, sourceChecksum } = record
  return <InstalledDocuments key={[installationId, targetToken, version, sourceChecksum].join('\n')} record={record} />
}
