import './theme/base.css'
import './shell/frame.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { syncWindowTheme } from './theme/window-theme'
import { translate } from './i18n/translate'

syncWindowTheme()

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <h1>{translate('Talvena Hub')}</h1>
    </StrictMode>,
  )
}
