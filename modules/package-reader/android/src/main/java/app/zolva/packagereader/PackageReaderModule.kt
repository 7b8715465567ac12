// The older calls are the only ones that every supported Android has.
@file:Suppress("DEPRECATION")

package app.zolva.packagereader

import android.content.Context
import android.content.pm.PackageInfo
import android.content.pm.PackageManager
import android.net.Uri
import android.os.Build
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Tells which app a package is and who signed it. It decides nothing. */
class PackageReaderModule : Module() {
  private val context: Context
    get() = appContext.reactContext ?: throw Exceptions.ReactContextLost()

  override fun definition() = ModuleDefinition {
    Name("PackageReader")

    // Null for a file that is no package, or whose signature does not fit its content.
    AsyncFunction("getPackageArchiveInfo") { fileUri: String ->
      Uri.parse(fileUri).path
        ?.let { path -> context.packageManager.getPackageArchiveInfo(path, signatureFlags()) }
        ?.let { info -> identityOf(info) }
    }

    AsyncFunction<Map<String, Any>>("getInstalledPackageInfo") {
      identityOf(context.packageManager.getPackageInfo(context.packageName, signatureFlags()))
    }
  }
}

// Some versions from Android 9 on read an archive's certificates only when the older flag is set too.
private fun signatureFlags(): Int =
  if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.P) {
    PackageManager.GET_SIGNING_CERTIFICATES or PackageManager.GET_SIGNATURES
  } else {
    PackageManager.GET_SIGNATURES
  }

private fun identityOf(info: PackageInfo): Map<String, Any> {
  val signers = if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.P) info.signingInfo?.apkContentsSigners else null
  val certificates = (signers ?: info.signatures)?.map { it.toCharsString() } ?: emptyList<String>()
  return mapOf("packageName" to info.packageName, "certificates" to certificates)
}
