/*
 * Shows the version given in the page's query string.
 */
import '../page.css'

const version = document.querySelector('#version')
if (version) version.textContent = new URLSearchParams(location.search).get('version')
