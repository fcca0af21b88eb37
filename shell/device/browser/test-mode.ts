const isAsked = () => location.hash === '#test'

/** Whether this page was opened for testers, as `/shell/#test`. */
export const isTestMode = isAsked()

addEventListener('hashchange', () => isAsked() !== isTestMode && location.reload())
