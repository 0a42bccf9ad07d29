import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { translate } from './i18n/translate'

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <h1>{translate('Talvena Hub')}</h1>
    </StrictMode>,
  )
}
