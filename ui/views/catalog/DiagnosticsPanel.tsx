import { CircleAlert, TriangleAlert } from 'lucide-react'
import { translate } from '../../i18n/translate'
import { diagnosticDisplay, type InstallPlan } from '../../rules/install/install-plan'
import { Icon } from '../../widgets/Icon'

/** What the user should know before installing; nothing when all is well. */
export const DiagnosticsPanel = ({ plan }: { plan: InstallPlan }) => {
  const items = new Map(
    plan.diagnostics
      .filter(({ severity }) => severity !== 'ok')
      .map((diagnostic) => ({ severity: diagnostic.severity, ...diagnosticDisplay(diagnostic) }))
      .map((item) => [JSON.stringify(item), item]),
  )
  if (items.size === 0 && plan.canInstall) return null
  return (
    <section className="checks" aria-label={translate('Points à vérifier avant l’installation')}>
      <h3>{translate(plan.canInstall ? 'À savoir avant d’installer' : 'À vérifier avant l’installation')}</h3>
      {items.size === 0 && (
        <p>{translate('L’installation ne peut pas démarrer. Actualisez le catalogue et réessayez.')}</p>
      )}
      <ul>
        {[...items].map(([key, { severity, label, message }]) => (
          <li key={key} className="row">
            <span className={`state ${severity}`}>
              <Icon of={severity === 'error' ? CircleAlert : TriangleAlert} />
            </span>
            <div>
              <strong>{label}</strong>
              <p className="note">{message}</p>
            </div>
          </li>
        ))}
      </ul>
    </section>
  )
}
