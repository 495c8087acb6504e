/**
 * Makes Android's `MainApplication` close dead connections. All requests to the server share one, and
 * giving up a request leaves it open. After a silent break, the next requests would wait on it as well,
 * for many minutes. Native uploads and downloads of files use other connections, which this doesn't
 * reach.
 *
 * The activity is no place for this, because a notification starts the app without it.
 */
import { withMainApplication } from 'expo/config-plugins.js';
import { addLines } from './withMainActivity.js';

/**
 * How long the server may leave data unconfirmed: as long as the app waits for an answer. A shorter
 * limit would break more uploads that only pause.
 */
const UNCONFIRMED_MS = 20_000;

const ADDITIONS = [
  {
    tag: 'own-imports',
    anchor: /^import /,
    offset: 0,
    newSrc: `\
import android.os.Build
import android.os.ParcelFileDescriptor
import android.system.Os
import android.system.OsConstants
import com.facebook.react.modules.network.OkHttpClientProvider
import java.net.InetAddress
import java.net.Socket
import java.net.SocketAddress
import javax.net.SocketFactory`,
  },
  {
    tag: 'own-sockets',
    anchor: /^class MainApplication /,
    offset: 0,
    newSrc: `\
private class LimitedSocket : Socket() {
  override fun connect(endpoint: SocketAddress, timeout: Int) {
    // An unconnected socket may have no descriptor yet.
    super.connect(endpoint, timeout)
    if (Build.VERSION.SDK_INT < 29) return
    try {
      ParcelFileDescriptor.fromSocket(this).use {
        Os.setsockoptInt(it.fileDescriptor, OsConstants.IPPROTO_TCP, OsConstants.TCP_USER_TIMEOUT, ${UNCONFIRMED_MS})
      }
    } catch (e: Exception) {
      // The connection works without the limit, too.
    }
  }
}

private object LimitedSockets : SocketFactory() {
  override fun createSocket(): Socket = LimitedSocket()
  // OkHttp calls none of these.
  override fun createSocket(host: String, port: Int) = Socket(host, port)
  override fun createSocket(host: InetAddress, port: Int) = Socket(host, port)
  override fun createSocket(host: String, port: Int, from: InetAddress, fromPort: Int) =
    Socket(host, port, from, fromPort)
  override fun createSocket(host: InetAddress, port: Int, from: InetAddress, fromPort: Int) =
    Socket(host, port, from, fromPort)
}
`,
  },
  {
    tag: 'own-client',
    anchor: /^ {4}super\.onCreate\(\)$/,
    offset: 1,
    newSrc: `\
    OkHttpClientProvider.setOkHttpClientFactory {
      // Without the cache on disk, which isn't encrypted.
      OkHttpClientProvider.createClientBuilder().socketFactory(LimitedSockets).build()
    }`,
  },
];

export default (config) =>
  withMainApplication(config, (mod) => {
    mod.modResults.contents = ADDITIONS.reduce(addLines, mod.modResults.contents);
    return mod;
  });
