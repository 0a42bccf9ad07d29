import './activity.css'
import { translate } from '../../i18n/translate'
import { redactDiagnosticText } from '../../rules/support/redact'
import { useHub } from '../../state/hub-state'
import { Fold } from '../../widgets/Fold'

/** Technical lines, masked and folded. Shown only in debug mode. */
export const SupportDetails = ({ text }: { text?: string }) =>
  useHub((state) => state.debugMode) &&
  text && (
    <Fold title={translate('Détails pour l’assistance')}>
      <pre className="support-detail">{redactDiagnosticText(text)}</pre>
    </Fold>
  )
