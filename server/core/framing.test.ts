/*
 * Starts a server with origins from both settings and compares the policy header at three
 * addresses.
 */
import { expect, it } from 'vitest'
import { startTestServer } from '../testing'

it('lets its own pages and the named programs alone show its pages in a frame', async () => {
  // The second entry must not reach the header: its semicolon would end the directive, and its
  // star would let everybody in.
  const phoneAppOrigins = ['https://phone.example:8443', "* 'unsafe'; x"]
  const CLIENT_SETTINGS = JSON.stringify({ phoneAppOrigins })
  const FRAME_ORIGINS = 'https://portal.example'
  const { app, stop } = startTestServer({ CLIENT_DIR: 'web/public', CLIENT_SETTINGS, FRAME_ORIGINS })
  for (const url of ['/zolva/help/webapi.html', '/me/profile.html', '/nowhere']) {
    const { headers } = await app.inject({ url })
    expect(headers['content-security-policy'], url).toBe(
      "frame-ancestors 'self' https://phone.example:8443 https://portal.example",
    )
  }
  await stop()
})
