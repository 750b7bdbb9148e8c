// Lint rule: every section of texts that a route, a dialog or a call names has its file.
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'

const english = resolve(import.meta.dirname, '..', 'client', 'i18n', 'en-US')

const rule = {
  create(context) {
    function check(node) {
      if (node?.type !== 'Literal' || existsSync(resolve(english, `${node.value}.json`))) return
      context.report({ node, message: `there is no ${node.value}.json among the texts` })
    }
    return {
      CallExpression({ callee, arguments: given }) {
        if (callee.name === 'loadTexts' || callee.name === 'withTexts') given.forEach(check)
      },
      Property({ key, value }) {
        if (key.name !== 'meta' || value.type !== 'ObjectExpression') return
        const texts = value.properties.find((each) => each.key?.name === 'texts')
        texts?.value.elements?.forEach(check)
      },
    }
  },
}

export default { meta: { name: 'texts' }, rules: { sections: rule } }
