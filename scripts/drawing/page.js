/**
 * The script of the drawing page. It receives a stranger's source as a message and never as HTML.
 * Pictures and diagrams end up in an <img>, where links and scripts are inert.
 */
const stage = document.querySelector('main');

function answer(message) {
  if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(message);
  else parent.postMessage(message, '*');
}

async function showPicture(address) {
  const picture = new Image();
  picture.alt = '';
  picture.src = address;
  await picture.decode();
  // A press switches between the window's width and the picture's own size.
  picture.onclick = () => picture.classList.toggle('whole');
  stage.replaceChildren(picture);
}

function showFormula(source) {
  const limits = { trust: false, maxExpand: 1000, maxSize: 50 };
  katex.render(source, stage, { displayMode: true, strict: 'ignore', ...limits });
}

async function showDiagram(source, scheme) {
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    htmlLabels: false,
    suppressErrorRendering: true,
    theme: scheme === 'dark' ? 'dark' : 'default',
    fontFamily: 'sans-serif',
  });
  const { svg } = await mermaid.render('diagram', source);
  const root = new DOMParser().parseFromString(svg, 'text/html').querySelector('svg');
  // Without a size of its own, a small diagram would be stretched to the window's width.
  const { width, height } = root.viewBox.baseVal;
  if (width > 0) {
    root.setAttribute('width', width);
    root.setAttribute('height', height);
    root.style.maxWidth = '';
  }
  const xml = new XMLSerializer().serializeToString(root);
  await showPicture(`data:image/svg+xml,${encodeURIComponent(xml)}`);
}

const PAINTERS = { image: showPicture, formula: showFormula, diagram: showDiagram };

async function draw({ data }) {
  try {
    const { kind, source, scheme, ink, ground } = JSON.parse(data);
    Object.assign(document.body.style, { color: ink, background: ground });
    stage.className = kind;
    await PAINTERS[kind](source, scheme);
    answer('drawn');
  } catch {
    answer('failed');
  }
}

// A web view delivers messages to the document, a browser to the window.
document.addEventListener('message', draw);
window.addEventListener('message', (event) => event.source === parent && draw(event));
answer('ready');
