/*
 * Checks `isGameProgram` with two tables of Windows paths, one of games and one of other programs.
 * The second matters as much as the first: many of its rows lie in game folders and must still be
 * turned down, because programs that run beside games are ruled out before folders and names are
 * compared.
 */
import { expect, test } from 'vitest'
import { isGameProgram } from './game-folders.ts'

const PROGRAMS = 'C:\\Program Files (x86)'
/**
 * The space and the accented letters show that a player's name in the path does not disturb the
 * comparison.
 */
const PLAYER = 'C:\\Users\\Zoé Ünal\\AppData'

// The first row becomes `/d:/steamlibrary/steamapps/common/halo/halo.exe`, so mixed slashes and
// capitals do not hide the folder. Rows outside the known folders, such as the one in `D:\EFT`,
// are recognised by the program's name.
test.each([
  'D:\\\\SteamLibrary\\steamapps//Common\\Halo\\halo.exe',
  `${PROGRAMS}\\Steam\\steamapps\\common\\Counter-Strike Global Offensive\\game\\bin\\win64\\cs2.exe`,
  'C:\\Riot Games\\League of Legends\\Game\\League of Legends.exe',
  'C:\\Riot Games\\VALORANT\\live\\ShooterGame\\Binaries\\Win64\\VALORANT-Win64-Shipping.exe',
  `${PROGRAMS}\\Overwatch\\_retail_\\Overwatch.exe`,
  `${PROGRAMS}\\World of Warcraft\\_classic_era_\\WowClassic.exe`,
  `${PROGRAMS}\\Call of Duty\\_retail_\\cod24\\cod24-cod.exe`,
  `${PLAYER}\\Local\\Roblox\\Versions\\version-9d2b1f0c\\RobloxPlayerBeta.exe`,
  `${PLAYER}\\Local\\Packages\\Microsoft.4297127D64EC6_8wekyb3d8bbwe\\LocalCache\\Local\\runtime\\java-runtime-delta\\windows-x64\\java-runtime-delta\\bin\\javaw.exe`,
  `${PLAYER}\\Roaming\\PrismLauncher\\java\\java-runtime-gamma\\bin\\javaw.exe`,
  'C:\\XboxGames\\Minecraft for Windows\\Content\\Minecraft.Windows.exe',
  'C:\\Program Files\\Rockstar Games\\Grand Theft Auto V Enhanced\\GTA5_Enhanced.exe',
  `${PLAYER}\\Local\\FiveM\\FiveM.app\\data\\cache\\subprocess\\FiveM_b3095_GTAProcess.exe`,
  'C:\\Program Files\\HoYoPlay\\games\\Genshin Impact game\\GenshinImpact.exe',
  'D:\\Genshin Impact\\Genshin Impact game\\GenshinImpact.exe',
  'D:\\EFT\\EscapeFromTarkov.exe',
])('%s is a game', (path) => expect(isGameProgram(path)).toBe(true))

// The reasons differ: `obs64.exe` is excluded by its folder, `EscapeFromTarkov_BE.exe` by its
// ending, and the first row lies in no game folder and has no known name.
test.each([
  'C:\\Program Files\\Halo\\halo.exe',
  'C:\\Riot Games\\Riot Client\\RiotClientServices.exe',
  'C:\\Riot Games\\Riot Client\\UX\\Riot Client.exe',
  'C:\\Riot Games\\League of Legends\\LeagueClientUx.exe',
  `${PROGRAMS}\\Steam\\steamapps\\common\\wallpaper_engine\\wallpaper64.exe`,
  `${PROGRAMS}\\Steam\\steamapps\\common\\wallpaper_engine\\bin\\ui32.exe`,
  `${PROGRAMS}\\Steam\\steamapps\\common\\OBS Studio\\bin\\64bit\\obs64.exe`,
  `${PROGRAMS}\\Steam\\steamapps\\common\\Borderlands 3\\Engine\\Extras\\Redist\\en-us\\UEPrereqSetup_x64.exe`,
  `${PROGRAMS}\\Steam\\steamapps\\common\\SteamVR\\bin\\win64\\vrmonitor.exe`,
  `${PROGRAMS}\\Battle.net\\Battle.net.exe`,
  'C:\\Program Files\\Epic Games\\UE_5.6\\Engine\\Binaries\\Win64\\UnrealEditor.exe',
  'C:\\Program Files\\Rockstar Games\\Launcher\\Launcher.exe',
  'C:\\Program Files\\Rockstar Games\\Social Club\\SocialClubHelper.exe',
  'C:\\Program Files\\HoYoPlay\\1.5.0.229\\HYP.exe',
  'C:\\Battlestate Games\\BsgLauncher\\BsgLauncher.exe',
  'D:\\EFT\\EscapeFromTarkov_BE.exe',
  `${PLAYER}\\Local\\Roblox\\Versions\\version-9d2b1f0c\\RobloxStudioBeta.exe`,
  'C:\\Program Files\\Java\\jdk-21\\bin\\javaw.exe',
])('%s is none', (path) => expect(isGameProgram(path)).toBe(false))
