/*
 * Builds review records from a fixed table of authors, games, stars and comments, dated backwards
 * from the moment the caller passes in. Rows name people and games in plain text; `idOf` and the
 * game catalogue turn those names into ids, so a row is tied to its game only while `findGame`
 * knows the name as spelled there. The id, slug and date of a review come from the row's position,
 * which makes the order of the table part of the data. Each call builds new records and keeps
 * nothing.
 */
import { findGame } from '../games/catalogue.ts'
import { idOf } from '../people/samples.ts'
import type { Review } from './records.ts'

/**
 * One day in milliseconds, 86,400,000, the unit in which `Date` does its sums.
 */
const DAY_MS = 24 * 3_600_000

/** Newest first. The stars of a game come near its score, and each comment fits its stars. */
const samples: readonly [author: string, game: string, rating: number, comment: string, playedOn?: string][] = [
  ['Tamsin', 'Dust Quorum', 4, 'Best five-against-five in years, once your team stops voting for lunch.', 'STEAM'],
  ['okto_9', 'Emberwake', 5, 'It beat me for a month. I thanked it and started again.', 'STEAM'],
  [
    'IlseVanDoorn',
    'Orbital Debt',
    5,
    'Nobody told me that paperwork could be this tense. The docking feels right from the first minute, the jokes land, and the bank is the best villain of the year. Play it with the sound up and the phone off.',
  ],
  ['juno_exe', 'Gloamwood', 4, 'Great with three friends. Cruel with two.', 'XBOX'],
  ['Käthe', 'Saltmere', 5, 'Wie Urlaub, nur mit mehr Möwen.'],
  ['halvard', 'Longnight', 4, 'Cold. I mean that kindly.'],
  ['pipsqueak', 'Pocket Derby', 5, 'BEEP', 'NINTENDO'],
  ['Yukimi_雪見', 'Driftline 88', 4, '雨の夜が最高。The rain physics alone are worth it.', 'EPIC'],
  ['mirelle', 'Saltmere', 5, 'I cried at a bell. Ten out of five.', 'STEAM'],
  ['Brandt', 'Driftline 88', 3, 'Lovely cars, stubborn menus.', 'EPIC'],
  ['三日坊主', 'Hollow Reach', 4, '三日で飽きると思ったら、もう二週間目。酸素が足りない。'],
  ['tin_lantern', 'Dust Quorum', 4, 'Free, fair, and full of people who never defend the market.'],
  ['moss-and-mud', 'Emberwake', 4, 'The fights are perfect. The stairs between them are very, very long.'],
  ['NineLivesLeft', 'Saltmere', 4, 'Lovely from shore to shore, but my boat was mostly under water.'],
  ['half_a_biscuit', 'Gloamwood', 5, 'The scariest forest there is. My brother still sleeps with the light on.'],
  ['saltlamp', 'Orbital Debt', 4, 'Came for the spaceships, stayed for the invoices. Slow start.'],
  ['OwlHours', 'Hollow Reach', 4, 'Headphones on, lights off. Checkpoints are too far apart for people with jobs.'],
  ['pocket_comet', 'Dust Quorum', 4, 'Rounds are short, the arguments about them are not. Needs one more map.'],
  ['lagspike_lou', 'Emberwake', 5, 'For once it wasn’t the lag. It was me, every time, and I loved it.'],
  ['Hexel', 'Saltmere', 5, 'No markers, no hurry, no filler. Finished on Sunday, started again on Monday.'],
  ['bramblewick', 'Gloamwood', 4, 'We lost Tom at the well and played on without him. Finding a fourth takes ages.'],
  [
    'notmymain',
    'Orbital Debt',
    4,
    '112 deliveries in, and I owe more than before. Docking is a joy, refuelling a chore.',
  ],
  [
    'quiet_riot_7',
    'Hollow Reach',
    5,
    'When the lights on deck nine went out, nobody on voice said a word for a minute. That is all I want from a shooter.',
  ],
  ['PaperAnvil', 'Dust Quorum', 4, 'I lost the vote and won the match. Defenders have it a bit too easy.'],
  ['second_breakfast', 'Emberwake', 4, 'Superb bosses, silly camera in small rooms.'],
  ['driftwood_dan', 'Saltmere', 5, 'I sail for a living. This is the first game that gets the quiet right.'],
  ['Marrowbone', 'Gloamwood', 4, 'Counted five of us at the fire. We were four. Couldn’t sleep, one star off.'],
  ['velvetcrash', 'Orbital Debt', 5, 'Hit the same ring six times, paid for it six times. Masterpiece.'],
  ['tomorrow_maybe', 'Hollow Reach', 4, 'Clever doors, drones that learn. I’ll finish the last deck soon. Probably.'],
  ['Pomme_Rouge', 'Dust Quorum', 4, 'Gratuit et bien équilibré. Dommage que personne n’écoute le plan.'],
  ['Nuée_Grise', 'Emberwake', 5, 'Quarante essais pour un seul combat, et pas une minute de perdue.'],
  ['señor_fuego', 'Saltmere', 5, 'Buscaba una campana y me quedé a vivir en la novena isla.'],
  ['Ćma_nocna', 'Gloamwood', 5, 'Every Friday at this campfire since spring. Nobody has survived one yet.'],
  ['Ærlig_Talt', 'Orbital Debt', 4, 'Honestly: too many forms. Also honestly: I filled in every one with a smile.'],
  ['Şimşek', 'Hollow Reach', 4, 'Fast, tense, wonderful sound. Ends a deck too early.'],
  ['third_wheel_tom', 'Dust Quorum', 3, 'Fine if you bring four friends. Alone, you get voted out every other match.'],
  ['AstraPlim', 'Emberwake', 5, 'Every fire you wake changes the map a little. I have been everywhere twice.'],
  ['kettle_on', 'Saltmere', 4, 'Perfect with a cup of tea. The last two islands felt rushed.'],
  ['mild_panic', 'Gloamwood', 4, 'I screamed, the neighbour knocked, I screamed again. Saving only at dawn is cruel.'],
  ['Vantablanche', 'Orbital Debt', 4, 'Space has never looked so black, nor my account so red. Some jokes repeat.'],
  ['mirelle', 'Longnight', 2, 'Beautiful, and I was cold for a week.', 'EPIC'],
  ['mirelle', 'Orbital Debt', 4, '', 'EPIC'],
  [
    'mirelle',
    'Copper Harbor',
    3,
    'Boats: yes. Everything around the boats: the usual.\n\nStill, I know all the gulls by name.',
  ],
  ['Yukimi_雪見', 'Longnight', 5, 'Just one more night, I said. 朝でした。'],
  [
    'Jörg_spielt',
    'Pocket Derby',
    2,
    'Seen everything after an hour, and the steering never clicked for me. Good horn.',
  ],
  ['MüdeMöwe', 'Driftline 88', 5, 'Nacht, Regen, leere Stadt, Puls bei 140. Das beste Rennspiel seit Jahren.'],
  ['Grünspan', 'Copper Harbor', 5, 'Eighty hours in, and everybody in town still hides something from me. Wonderful.'],
  ['Übermut', 'Longnight', 4, 'First I burned the chair, then the table, then the map. A slow start, then no sleep.'],
  ['Schnürsenkel', 'Pocket Derby', 4, 'Ideal für zehn Minuten mit der ganzen Familie. Nur Oma ist zu stark.'],
  ['Kürbiskern', 'Driftline 88', 4, 'Handles like butter. Strange that a night racer is so empty after midnight.'],
  [
    'Zwölfender',
    'Copper Harbor',
    5,
    'Endlich hilft Reden wirklich weiter. Ich habe bis zum Schluss kein Schwert gezogen.',
  ],
  ['Bärenhunger', 'Longnight', 4, 'Nie hat mir eine Dosensuppe so viel bedeutet. Die Wölfe könnten fairer sein.'],
  ['ねむい猫', 'Pocket Derby', 3, 'かわいい。でもコースが少なくて、すぐ眠くなる。'],
  ['夜更かし隊長', 'Driftline 88', 4, '深夜の湾岸が気持ちよくて寝られない。ロードだけ少し長い。'],
  ['さくら餅', 'Copper Harbor', 5, '港の人たち全員に、また会いに行きたくなる。泣きました。'],
  ['こたつむり', 'Longnight', 4, 'こたつの中で遊ぶと最高。薪集めはちょっと面倒。'],
  ['ゆず胡椒', 'Pocket Derby', 4, 'My family took the kitchen cup far too seriously. More tracks, please.'],
  [
    '星屑ランナー',
    'Driftline 88',
    4,
    'That sound when a drift holds all the way to the harbour! The trucks can stay at home.',
  ],
  ['カワウソ', 'Copper Harbor', 5, 'Thirty hours of fishing, best of my life. I hear there is also a story.'],
]

/**
 * `now` is in milliseconds and must be a valid time, since `toISOString` throws a RangeError on an
 * invalid date. Moving or inserting a row changes more than that row: one put at the top renumbers
 * all the rows below it and makes each of them 1.3 days older, so add rows at the end if ids must
 * stay as they are. A row with four parts leaves `playedOn` undefined, and a comment may be empty,
 * which stands for a rating without words.
 */
export const sampleReviews = (now: number): Review[] =>
  samples.map(([author, name, rating, comment, playedOn], index) => {
    // The empty object lets the destructuring go on when the catalogue has no such game, instead
    // of throwing. `externalGameId` then falls back to an empty string, which keeps the field a
    // string as the record expects.
    const { externalGameId = '', hashtag } = findGame(name) ?? {}
    // Counts from 1, so the first row becomes `review-1`. The position is used because neither
    // author nor game is unique: `mirelle` wrote several rows, and many games have several
    // reviews, yet each row still gets an id of its own.
    const number = index + 1
    // The age is 0.4 days plus 1.3 days for each row above: index 0 is 9.6 hours old, index 1 is
    // 1.7 days, index 10 is 13.4 days. The growing age is what keeps the result newest first
    // without a sort, and the 0.4 keeps even the first review in the past. As the step is not a
    // whole number of days, each row also falls 7.2 hours earlier in the day than the one above
    // it.
    return {
      ratingId: `review-${number}`,
      slug: `${hashtag}-${number}`,
      userId: idOf(author),
      externalGameId,
      rating,
      comment,
      playedOn,
      createdAt: new Date(now - (0.4 + index * 1.3) * DAY_MS).toISOString(),
    }
  })
