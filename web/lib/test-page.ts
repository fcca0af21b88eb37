/** For tests: what a page knows of its deployment. Import it before anything else. */
localStorage.setItem('zolvahost', 'http://server/')
window.clientType = 'framework'
window.zolvaSettings = { encodingKey: '0123456789ABCDEF0123456789ABCDEF' }

export {}
