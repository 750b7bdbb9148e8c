/** How surely each kind of sound is heard, 0 to 1. */
export interface SoundScores {
  laughter: number
  hype: number
  scream: number
  chatter: number
  speech: number
  gameAudio: number
}

/** About a second of a recording, as the classifier hears it. Windows overlap. */
export interface SoundWindow {
  offsetMs: number
  durationMs: number
  scores: SoundScores
}

/** The classifier knows 521 classes of sound; these are the places of those that speak for each kind. */
const CLASSES: Record<keyof SoundScores, Readonly<Record<string, number>>> = {
  laughter: { laughter: 13, babyLaughter: 14, giggle: 15, snicker: 16, bellyLaugh: 17, chuckle: 18 },
  hype: { shout: 6, bellow: 7, whoop: 8, yell: 9, cheering: 61, applause: 62 },
  scream: { screaming: 11 },
  chatter: { chatter: 63, crowd: 64, hubbub: 65 },
  speech: { speech: 0, childSpeech: 1, conversation: 2, narration: 3 },
  gameAudio: {
    videoGameMusic: 267,
    explosion: 420,
    gunshot: 421,
    machineGun: 422,
    fusillade: 423,
    artilleryFire: 424,
    boom: 430,
  },
}

/** Each kind is as sure as the surest of its classes. */
export function soundScoresOf(classScores: ArrayLike<number>): SoundScores {
  const surest = (kind: keyof SoundScores) =>
    Math.max(...Object.values(CLASSES[kind]).map((place) => classScores[place] ?? 0))
  return {
    laughter: surest('laughter'),
    hype: surest('hype'),
    scream: surest('scream'),
    chatter: surest('chatter'),
    speech: surest('speech'),
    gameAudio: surest('gameAudio'),
  }
}
