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
