// Passes the result of the sign-in to the desktop app, together with where the visitor came from.

const HAND_OVER_MS = 600 // gives the browser time to show the page, otherwise the tab stays empty

const cookie = (name) =>
  document.cookie
    .split('; ')
    .find((each) => each.startsWith(`${name}=`))
    ?.slice(name.length + 1)

/** The visitor's anonymous id. Undefined for a known visitor, as two accounts must never be merged. */
function anonymousVisitor() {
  const key = Object.keys(localStorage).find((each) => each.startsWith('kestova.analytics.'))
  const state = key && JSON.parse(localStorage.getItem(key))
  return state?.$user_state === 'anonymous' && state.distinct_id ? encodeURIComponent(state.distinct_id) : undefined
}

function attribution() {
  try {
    const source = cookie('kestova_acq')
    const visitor = cookie('kestova_wid') ?? anonymousVisitor()
    return (source ? `&acq=${source}` : '') + (visitor ? `&wid=${visitor}` : '')
  } catch {
    return ''
  }
}

if (new URLSearchParams(location.search).has('error')) {
  document.title = 'Not signed in · Kestova'
  document.querySelector('h1').textContent = "You're not signed in"
  document.querySelector('p').textContent =
    'The sign-in was cancelled or did not finish. You can try again in the Kestova desktop app.'
}

const target = `kestova-desktop://callback${location.search}${location.search && attribution()}`
document.getElementById('return').href = target
addEventListener('load', () => setTimeout(() => location.assign(target), HAND_OVER_MS))
