/**
 * How a game's program is known wherever it lies, by game id: for games with a launcher of their own. Read against a path
 * in small letters with plain slashes.
 */
export const gamePrograms: Readonly<Record<string, RegExp>> = {
  '765': /\/wow(?:classic)?\.exe$/,
  '4688': /\/robloxplayerbeta\.exe$/,
  '5426': /\/league of legends\.exe$/,
  '6350': /\/ffxiv_dx11\.exe$/,
  '7212': /\/pathofexile(?:_x64)?\.exe$/,
  // Each launcher brings a Java of its own and runs the game in it.
  '8032': /\/(?:java-runtime-\w+|jre-legacy|\.lunarclient|modrinthapp)\/.*\/javaw?(?:\.exe)?$/,
  '8954': /\/warframe\.x64\.exe$/,
  '9898': /\/hearthstone\.exe$/,
  '10798': /\/rocketleague\.exe$/,
  '10826': /\/rainbowsix(?:_vulkan|_dx11)?\.exe$/,
  '10844': /\/overwatch\.exe$/,
  '21216': /\/fortniteclient-win64-shipping\.exe$/,
  '21308': /\/mtga\.exe$/,
  '21566': /\/r5apex(?:_dx12)?\.exe$/,
  '21634': /\/escapefromtarkov(?:arena)?\.exe$/,
  '21640': /\/valorant-win64-shipping\.exe$/,
  '21656': /\/(?:genshinimpact|yuanshen)\.exe$/,
  '21876': /\/call of duty vanguard\/vanguard\.exe$/,
  '22176': /\/minecraft\.windows\.exe$/,
  '22328': /\/cod22-cod\.exe$/,
  '22584': /\/dungeoncrawler\.exe$/,
  '22700': /\/diablo iv\.exe$/,
  '22804': /\/starrail\.exe$/,
  '24300': /\/wuthering waves game\/.*\/client-win64-shipping\.exe$/,
  '24890': /\/marvel-win64-shipping\.exe$/,
  '27618': /\/hytaleclient\.exe$/,
  '27724': /\/endfield\.exe$/,
  '27860': /\/(?:cod\d\d-)?cod\.exe$/,
}
