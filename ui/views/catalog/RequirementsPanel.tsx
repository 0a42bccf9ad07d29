import { translate } from '../../i18n/translate'
import type { Dependency } from '../../rules/catalog/install-contract'

/** What the signed publication says the add-on needs. It never keeps anyone from installing. */
export const RequirementsPanel = ({ dependencies }: { dependencies: readonly Dependency[] }) => {
  if (dependencies.length === 0) return null
  return (
    <section className="prerequisites" aria-labelledby="prerequisites">
      <h3 id="prerequisites">{translate('Prérequis de cet add-on')}</h3>
      <p className="note">{translate('Ces informations ne bloquent pas l’installation.')}</p>
      <ul>
        {dependencies.map(({ id, label, note, required }) => (
          <li key={id}>
            <strong>{label}</strong>
            {!required && <span className="badge">{translate('Facultatif')}</span>}
            {note && <p className="note">{note}</p>}
          </li>
        ))}
      </ul>
    </section>
  )
}
