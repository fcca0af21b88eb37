/*
 * Settings of this deployment, read before the client starts. A new version of the client leaves them alone: keep
 * your copy. `encodingKey` must be the platform server's own (32 characters).
 */
window.zolvaSettings = {
  encodingKey: '',
  // devServer: 'http://localhost:8080/',
  // trustedHosts: ['https://erp.example.com/'],
  // geokey: '', geocoderUrl: '',
  // mapKey: '', mapServicePath: '_AMapService', mapSecurityCode: '',
  // documentScriptUrl: '', officePlugin: true,
  // mailHelp: { tencent: '', tencentWork: '', netease: '' },
  // wxAuthorizeUrl: '', platformScripts: { wx: '', dd: '' },
  // chatbot: { baseUrl: '', scriptUrl: '', token: '', elementId: '' },
}

// Whatever of the look of forms, portals and dialogs is to differ; the rest stays as it is.
// window.globalinfo = { validatecode: true, input: { font: { size: '10pt' } } }

// Asked before each sign-in; a false answer stops it.
// window.userCheck = (code, password) => true
