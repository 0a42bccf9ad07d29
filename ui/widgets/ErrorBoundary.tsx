import { Component, type ReactNode } from 'react'

type ErrorBoundaryProps = { children: ReactNode; fallback?: ReactNode; onFailure?: (failure: unknown) => void }

/** Without it, one component that throws would empty the whole window. A new `key` tries again. */
export class ErrorBoundary extends Component<ErrorBoundaryProps> {
  override state = { isBroken: false }
  static getDerivedStateFromError = () => ({ isBroken: true })
  override componentDidCatch = (failure: unknown) => this.props.onFailure?.(failure)
  override render = () => (this.state.isBroken ? this.props.fallback : this.props.children)
}
