/*
 * Holds the schemas for OBS's answers and events, keyed by request and event name. The client
 * picks the schema by that name at run time, and the types at the end are derived from the same
 * tables, so a request or event can be used only once it has an entry here. Fields with a fallback
 * survive missing or odd values, while those without one make the whole parse fail.
 */
import { normalize } from 'node:path'
import { z } from 'zod'

/** What OBS is asked and what it tells, with the parts that count here. Scenes of old versions may lack fields. */

const flag = z.boolean().catch(false)
const optionalText = z.string().optional().catch(undefined)
/**
 * The fallback also replaces values of the wrong type, so `number(1)` turns a missing scale or the
 * text '2' into 1.
 */
const number = (otherwise: number) => z.number().catch(otherwise)
/** On Windows, OBS writes its paths with slashes. */
const filePath = z.string().min(1).transform(normalize)
/**
 * An empty or missing path becomes null instead of failing, so the event is still delivered
 * without a file.
 */
const recordedFile = filePath.nullable().catch(null)
const nothing = z.unknown()

const output = z.object({
  outputActive: flag,
  /** Milliseconds, without pauses. */
  outputDuration: number(0),
})

/** Mirrors with negative scales; `alignment` and `boundsAlignment` are bits. */
export const obsTransform = z.object({
  sourceWidth: number(0),
  sourceHeight: number(0),
  cropLeft: number(0),
  cropRight: number(0),
  cropTop: number(0),
  cropBottom: number(0),
  positionX: number(0),
  positionY: number(0),
  alignment: number(5),
  scaleX: number(1),
  scaleY: number(1),
  /** Degrees. */
  rotation: number(0),
  boundsType: z.string().catch('OBS_BOUNDS_NONE'),
  boundsWidth: number(0),
  boundsHeight: number(0),
  boundsAlignment: number(0),
  cropToBounds: flag,
})
export type ObsTransform = z.output<typeof obsTransform>

/**
 * An item without its enabled flag counts as shown. A transform that is no object becomes
 * undefined, whereas one that merely lacks fields is filled from the defaults above.
 */
const sceneItem = z.object({
  sceneItemEnabled: z.boolean().catch(true),
  sceneItemTransform: obsTransform.optional().catch(undefined),
  inputKind: optionalText,
  isGroup: flag,
  sourceType: optionalText,
  sourceName: optionalText,
})
export type ObsSceneItem = z.output<typeof sceneItem>
/**
 * The fallback covers the whole list: a single entry that is no object empties it.
 */
const sceneItems = z.object({ sceneItems: z.array(sceneItem).catch([]) })

export const obsAnswers = {
  GetVersion: z.object({ obsVersion: z.string() }),
  GetRecordDirectory: z.object({ recordDirectory: filePath }),
  /** Megabytes. */
  GetStats: z.object({ availableDiskSpace: z.number() }),
  GetStreamStatus: output,
  GetRecordStatus: output.extend({ outputPaused: flag }),
  StartRecord: nothing,
  StopRecord: nothing,
  GetProfileParameter: z.object({ parameterValue: optionalText, defaultParameterValue: optionalText }),
  SetProfileParameter: nothing,
  GetVideoSettings: z.object({ baseWidth: number(0), baseHeight: number(0) }),
  GetCurrentProgramScene: z.object({ currentProgramSceneName: optionalText, sceneName: optionalText }),
  GetSceneItemList: sceneItems,
  GetGroupSceneItemList: sceneItems,
}

/**
 * Events marked `nothing` serve as signals: their data passes through unchecked and typed as
 * unknown, so a listener has to ask OBS for details.
 */
export const obsEvents = {
  StreamStateChanged: z.object({ outputState: z.string() }),
  RecordStateChanged: z.object({ outputState: z.string(), outputPath: recordedFile }),
  RecordFileChanged: z.object({ newOutputPath: recordedFile }),
  CurrentProfileChanged: nothing,
  CurrentProgramSceneChanged: nothing,
  SceneItemCreated: nothing,
  SceneItemRemoved: nothing,
  SceneItemEnableStateChanged: nothing,
  SceneItemTransformChanged: nothing,
}

export type ObsRequest = keyof typeof obsAnswers
export type ObsAnswer<Request extends ObsRequest> = z.output<(typeof obsAnswers)[Request]>
export type ObsEvent = keyof typeof obsEvents
export type ObsEventData<Event extends ObsEvent> = z.output<(typeof obsEvents)[Event]>
