// Copy this to where the app finds its settings and fill in the values of your company.
window.zolvaSettings = {
  encodingKey: '', // the 32 characters that the platform server uses
  phone: {
    demoServer: 'https://demo.example.com/',
    invoiceUrl: 'https://invoices.example.com/ocr',
    invoiceToken: '',
    agreementUrl: 'https://www.example.com/agreement.html',
    policyUrl: 'https://www.example.com/privacy.html',
    pushChannel: '',
    trustedWebHosts: [],
  },
}
