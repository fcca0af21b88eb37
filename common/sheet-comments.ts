/*
 * Turns the texts meant for title cells into three package parts: the comments, a drawing with a
 * hidden box for each, and the relationships that tie both to the first sheet. `writeSheet` puts
 * `commentTypes` among the content types before any rows, and adds these files once the sheet has
 * ended. Both depend on the same check for a text, since neither is of use without the other.
 */
import { columnLetters, escaped, main, packageRelations, relations } from './sheet-markup'

/** What the package has to know of the files below. */
export const commentTypes =
  '<Default Extension="vml" ContentType="application/vnd.openxmlformats-officedocument.vmlDrawing"/><Override PartName="/xl/comments1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.comments+xml"/>'

/** Comments on the first cells of the first sheet, each with the box in which it is shown. Empty ones are left out. */
export function commentFiles(texts: readonly string[]): Record<string, string> {
  // The column is taken before empty texts drop out, so "Price" in ['', 'Price'] still lands on
  // B1.
  const comments = texts.flatMap((text, column) => (text ? { text, column } : []))
  const entries = comments.map(
    ({ text, column }) =>
      `<comment ref="${columnLetters(column)}1" authorId="0"><text><r><t xml:space="preserve">${escaped(text)}</t></r></text></comment>`,
  )
  // The sheet's `legacyDrawing` names rId1, so that id has to stay with the drawing. Targets count
  // from the sheet's folder and must match the paths below.
  return {
    'xl/worksheets/_rels/sheet1.xml.rels': `<Relationships ${packageRelations}><Relationship Id="rId1" Type="${relations}/vmlDrawing" Target="../drawings/vmlDrawing1.vml"/><Relationship Id="rId2" Type="${relations}/comments" Target="../comments1.xml"/></Relationships>`,
    'xl/comments1.xml': `<comments ${main}><authors><author></author></authors><commentList>${entries.join('')}</commentList></comments>`,
    'xl/drawings/vmlDrawing1.vml': `<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel"><o:shapelayout v:ext="edit"><o:idmap v:ext="edit" data="1"/></o:shapelayout><v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe"><v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>${comments.map(({ column }, place) => box(column, place)).join('')}</xml>`,
  }
}

/** Two columns wide and four rows high, beside its cell. */
function box(column: number, place: number): string {
  // `place` counts only the comments kept, `column` all columns from 0. A lone comment on B1 has
  // place 0 and column 1: its id ends in 1025 and its box spans from column 2 to 4.
  return `<v:shape id="_x0000_s${1025 + place}" type="#_x0000_t202" style="position:absolute;margin-left:105.3pt;margin-top:10.5pt;width:97.8pt;height:59.1pt;z-index:${place + 1};visibility:hidden" fillcolor="infoBackground [80]" strokecolor="none [81]" o:insetmode="auto"><v:fill color2="infoBackground [80]"/><v:shadow color="none [81]" obscured="t"/><v:path o:connecttype="none"/><v:textbox style="mso-direction-alt:auto"><div style="text-align:left"/></v:textbox><x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/><x:Anchor>${column + 1}, 6, 0, 14, ${column + 3}, 2, 4, 16</x:Anchor><x:AutoFill>False</x:AutoFill><x:Row>0</x:Row><x:Column>${column}</x:Column></x:ClientData></v:shape>`
}
