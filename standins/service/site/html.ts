/** The head of pages that the service writes itself. They use the client's own theme, through site/theme.css. */
export const HEAD = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<link rel="icon" href="/site/mark.svg">
<link rel="stylesheet" href="/site/theme.css">
<link rel="stylesheet" href="/site/pages.css">`
