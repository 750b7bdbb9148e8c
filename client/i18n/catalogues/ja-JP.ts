/*
 * Merges the Japanese sections eagerly, with a longer list of exclusions than Spanish or French,
 * including many whole pages.
 */
import { mergeSections } from '../sections.ts'

export default mergeSections(
  import.meta.glob(
    [
      '../ja-JP/*.json',
      '!**/{pages.{activities,blog,careers,community,creators,dashboard,explore,games,management,metrics,mgmt,pathlume,playlist,playlists,profileTheme,reviews,userCreate},privacy,tos,contestPolicy,legal,captureWindows}.json',
    ],
    {
      eager: true,
      import: 'default',
    },
  ),
)
