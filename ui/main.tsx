import './theme/base.css'
import './shell/frame.css'
import './shell/overlays.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { HubApp } from './shell/HubApp'
import { syncWindowTheme } from './theme/window-theme'

syncWindowTheme()

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <HubApp />
    </StrictMode>,
  )
}
